/*
 * Tests the credential checks and the store on real files, in a new temporary folder for each
 * test. The cipher passes text through unchanged, so a test can write the file by hand and search
 * it for plain text. Each call of `store()` builds a new store on the same path, so what it reads
 * comes from the disk and not from memory.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createSecureRefreshTokenStore, validateRefreshRequestId, validateRefreshToken } from './credentialStore';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-credential-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const file = () => join(folder, 'auth-session.v1');
const plainCipher = (available = true) => ({
  isAvailable: () => available,
  encrypt: (text: string) => Buffer.from(text),
  decrypt: (bytes: Uint8Array) => Buffer.from(bytes).toString(),
});
const store = (available = true) => createSecureRefreshTokenStore({ filePath: file(), cipher: plainCipher(available) });

// The limit is 16 * 1024 = 16,384 characters, so the first two rows stand on either side of it. A
// refused value comes back as an empty text.
test.each([
  { value: 'a'.repeat(16_384), valid: true },
  { value: 'a'.repeat(16_385), valid: false },
  { value: ' a', valid: false },
  { value: 'a\tb', valid: false },
  { value: '', valid: false },
  { value: 7, valid: false },
])('a credential of $value.length characters is accepted: $valid', ({ value, valid }) => {
  expect(validateRefreshToken(value)).toBe(valid ? value : '');
});

// An id has 16 to 128 characters. The last row is 21 long, so only its dot makes it fail.
test.each([
  { id: 'a'.repeat(15), valid: false },
  { id: 'aZ0_-'.repeat(4), valid: true },
  { id: 'a'.repeat(129), valid: false },
  { id: `${'a'.repeat(20)}.`, valid: false },
])('the request id $id is accepted: $valid', ({ id, valid }) => {
  expect(validateRefreshRequestId(id)).toBe(valid ? id : '');
});

describe('the credential file', () => {
  // The bare text is not JSON, so parsing throws and the whole text is taken as the credential,
  // without a request id.
  test('of the first releases is still read, and is rewritten with its request id', () => {
    writeFileSync(file(), 'bare-credential');
    expect(store().read()).toMatchObject({ ok: true, token: 'bare-credential', refreshRequestId: '' });
    store().write('bare-credential', 'request-id-123456');
    expect(store().read()).toMatchObject({ token: 'bare-credential', refreshRequestId: 'request-id-123456' });
    // The mask drops the file type bits and leaves only the permissions.
    expect(statSync(file()).mode & 0o777).toBe(0o600);
  });

  test.each([
    { name: 'an empty one', content: '' },
    { name: 'one that is too large', content: 'a'.repeat(128 * 1024 + 1) },
    { name: 'one with an invalid credential', content: '{"version":2,"refreshToken":" a"}' },
  ])('$name counts as damaged and can be replaced', ({ content }) => {
    writeFileSync(file(), content);
    // Damaged content makes `read` fail, so the first migration may write. The second finds a
    // readable credential and leaves it alone.
    expect(store().read()).toMatchObject({ ok: false, corrupt: true });
    expect(store().migrateLegacy('legacy')).toEqual({ ok: true, migrated: true, alreadyStored: false });
    expect(store().migrateLegacy('another')).toEqual({ ok: true, migrated: false, alreadyStored: true });
    expect(store().read()).toMatchObject({ token: 'legacy' });
  });

  test('is neither read nor written without encryption, but can be removed', () => {
    store().write('credential');
    expect(store(false).read()).toMatchObject({ ok: false, unavailable: true });
    // The write returns before it touches the file, so the earlier credential is still there.
    // Removing needs no cipher.
    expect(store(false).write('other')).toEqual({ ok: false, unavailable: true });
    expect(readFileSync(file(), 'utf8')).toContain('credential');
    expect(store(false).clear()).toEqual({ ok: true, had: true });
  });

  test('leaves no temporary file when it cannot be written', () => {
    // A folder with something in it stands where the file belongs, so the write cannot put its
    // file there.
    mkdirSync(join(file(), 'in the way'), { recursive: true });
    expect(store().write('credential')).toEqual({ ok: false });
    expect(readdirSync(folder)).toEqual(['auth-session.v1']);
  });
});
