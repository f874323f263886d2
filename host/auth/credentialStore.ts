import { existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';

const MAX_REFRESH_TOKEN_LENGTH = 16 * 1024;
const MAX_REFRESH_REQUEST_ID_LENGTH = 128;
const MAX_CIPHERTEXT_BYTES = 128 * 1024;
const READABLE_BY_OWNER = 0o600;

/** Encrypts small secrets with the operating system's help. */
export type SecretCipher = {
  isAvailable: () => boolean;
  encrypt: (text: string) => Uint8Array;
  decrypt: (bytes: Uint8Array) => string;
};

/** Returns the value if it can be a refresh credential, otherwise an empty text. */
export const validateRefreshToken = (value: unknown): string => {
  if (typeof value !== 'string' || value.length > MAX_REFRESH_TOKEN_LENGTH || value !== value.trim()) return '';
  const hasControls = [...value].some((character) => character < ' ' || character === '\u007f');
  return hasControls ? '' : value;
};
export const validateRefreshRequestId = (value: unknown): string =>
  typeof value === 'string' && value.length <= MAX_REFRESH_REQUEST_ID_LENGTH && /^[\w-]{16,}$/.test(value) ? value : '';

type Credential = { token: string; refreshRequestId: string };

const encodeCredential = (refreshToken: string, refreshRequestId: string) =>
  JSON.stringify({ version: 2, refreshToken, refreshRequestId });

/** The first releases stored only the credential itself. */
const decodeCredential = (plain: string): Credential => {
  try {
    const stored: unknown = JSON.parse(plain);
    if (isRecord(stored) && stored.version === 2) {
      const token = validateRefreshToken(stored.refreshToken);
      return { token, refreshRequestId: token && validateRefreshRequestId(stored.refreshRequestId) };
    }
  } catch {
    // This is not JSON, so it is the credential itself.
  }
  return { token: validateRefreshToken(plain), refreshRequestId: '' };
};

export type ReadResult =
  | { ok: true; exists: true; token: string; refreshRequestId: string }
  | { ok: false; exists: boolean; token: ''; unavailable?: true; corrupt?: true };
export type WriteResult =
  { ok: true } | { ok: false; invalid?: true; invalidRequestId?: true; unavailable?: true; corrupt?: true };
export type MigrationResult =
  | { ok: true; migrated: boolean; alreadyStored: boolean }
  | { ok: false; migrated: false; invalid?: true; unavailable?: boolean };

/**
 * The encrypted file that keeps somebody signed in after the program has ended. Nothing here throws or writes to a log.
 */
export const createSecureRefreshTokenStore = ({ filePath, cipher }: { filePath: string; cipher: SecretCipher }) => {
  const exists = () => existsSync(filePath);

  const read = (): ReadResult => {
    if (!exists()) return { ok: false, exists: false, token: '' };
    if (!cipher.isAvailable()) return { ok: false, exists: true, token: '', unavailable: true };
    try {
      const { size } = statSync(filePath);
      if (size > 0 && size <= MAX_CIPHERTEXT_BYTES) {
        const credential = decodeCredential(cipher.decrypt(readFileSync(filePath)));
        if (credential.token) return { ok: true, exists: true, ...credential };
      }
    } catch {
      // The key has changed, or the file is damaged or cannot be read. In each case the operator has to sign in again.
    }
    return { ok: false, exists: true, token: '', corrupt: true };
  };

  const write = (token: string, refreshRequestId = ''): WriteResult => {
    if (!validateRefreshToken(token)) return { ok: false, invalid: true };
    if (refreshRequestId && !validateRefreshRequestId(refreshRequestId)) return { ok: false, invalidRequestId: true };
    if (!cipher.isAvailable()) return { ok: false, unavailable: true };
    try {
      mkdirSync(dirname(filePath), { recursive: true });
      const bytes = cipher.encrypt(encodeCredential(token, refreshRequestId));
      if (bytes.length === 0 || bytes.length > MAX_CIPHERTEXT_BYTES) return { ok: false, corrupt: true };
      writeFileAtomically(filePath, bytes, READABLE_BY_OWNER);
      return { ok: true };
    } catch {
      return { ok: false };
    }
  };

  return {
    encryptionAvailable: cipher.isAvailable,
    exists,
    read,
    write,
    /** Takes a credential from an older page. It never replaces one that is already encrypted. */
    migrateLegacy: (token: string): MigrationResult => {
      if (!validateRefreshToken(token)) return { ok: false, migrated: false, invalid: true };
      if (read().ok) return { ok: true, migrated: false, alreadyStored: true };
      const written = write(token);
      if (written.ok) return { ok: true, migrated: true, alreadyStored: false };
      return { ok: false, migrated: false, unavailable: written.unavailable === true };
    },
    clear: (): { ok: boolean; had: boolean } => {
      const had = exists();
      try {
        rmSync(filePath, { force: true });
        return { ok: true, had };
      } catch {
        return { ok: false, had };
      }
    },
  };
};
