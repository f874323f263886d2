/*
 * Checks what the local media handler and the bundle lookup hand out, and what they refuse. Real
 * files are created once in a temporary folder that the handler tests share, and some tests add
 * more to it. Requests pass through one helper, which builds a new handler and reads the answer to
 * its end, so that status, headers and bytes can be compared together. Range parsing and the
 * bundle lookup are called directly and need no files.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createHostLog } from '../hostLog/hostLog';
import { resolveBundledAsset } from './bundledAssets';
import { createLocalMediaHandler, parseByteRange } from './localMedia';

const ORIGIN = 'http://studio.localhost';
let folder = '';
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-media-'));
  // Each byte tells its own position up to 250, so a wrong offset shows in the content. The space
  // and the "ü" make the name depend on correct decoding.
  writeFileSync(join(folder, 'clip ü.mp4'), Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 251)));
  writeFileSync(join(folder, 'empty.png'), '');
  writeFileSync(join(folder, 'notes.txt'), 'private');
  writeFileSync(join(folder, 'film.mkv'), 'film');
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const ask = async (path: string, headers: Record<string, string> = {}) => {
  const handler = createLocalMediaHandler(createHostLog({ dir: folder }), [ORIGIN], () => join(folder, 'Assets'));
  const { status, headers: answered = {}, body } = await handler({ path, method: 'GET', headers });
  // The body is a stream for file content, a string for refusals and missing for an empty file.
  // All three become a buffer.
  const bytes = body && typeof body === 'object' && 'on' in body ? await buffer(body) : Buffer.from(body ?? '');
  return { status, headers: answered, bytes };
};
/**
 * Encodes the slashes too, because the handler takes only the part before the first unencoded "/"
 * as the path.
 */
const address = (name: string) => encodeURIComponent(join(folder, name));

// An end beyond the file is cut to 999, but a start at 1000 is already outside. "-500" means the
// last 500 bytes, so "-0" asks for nothing. Several ranges at once are not supported.
test.each([
  { header: 'bytes=0-99', range: { start: 0, end: 99 } },
  { header: 'bytes=-500', range: { start: 500, end: 999 } },
  { header: 'bytes=900-', range: { start: 900, end: 999 } },
  { header: 'bytes=0-5000', range: { start: 0, end: 999 } },
  ...['bytes=1000-', 'bytes=5-3', 'bytes=-0', 'bytes=-', 'bytes=0-1,5-6', ''].map((header) => ({
    header,
    range: undefined,
  })),
])('of 1000 bytes, "$header" asks for $range', ({ header, range }) => {
  expect(parseByteRange(header, 1000)).toEqual(range);
});

test('a library picture is found after its folder has moved', async () => {
  mkdirSync(join(folder, 'Assets'));
  writeFileSync(join(folder, 'Assets', '1700000000000-logo.png'), 'logo');
  // A path from the library's earlier place, where no file exists. Only if its parent folder is
  // called "Assets" is the file name looked up in the present folder, which is why the last
  // request fails.
  const before = (name: string) => encodeURIComponent(`/home/anna/Documents/VarNelo Studio/${name}`);
  expect(await ask(before('Assets/1700000000000-logo.png'))).toMatchObject({ status: 200, bytes: Buffer.from('logo') });
  expect(await ask(before('Assets/other.png'))).toMatchObject({ status: 404 });
  expect(await ask(before('1700000000000-logo.png'))).toMatchObject({ status: 404 });
});

test('a clip is served in parts, with the headers that let a canvas read it back', async () => {
  const { status, headers, bytes } = await ask(address('clip ü.mp4'), { range: 'bytes=10-19', origin: ORIGIN });
  expect(status).toBe(206);
  expect(headers).toMatchObject({
    'Content-Range': 'bytes 10-19/1000',
    'Content-Length': 10,
    'Content-Type': 'video/mp4',
    'Access-Control-Allow-Origin': ORIGIN,
  });
  expect([...bytes]).toEqual([10, 11, 12, 13, 14, 15, 16, 17, 18, 19]);
});

test('a media element gets a video in pieces, so that it does not block a connection', async () => {
  const size = 2 ** 23;
  writeFileSync(join(folder, 'long.mp4'), Buffer.alloc(size));
  const lengthFor = async (destination: string, range: string) =>
    (await ask(address('long.mp4'), { range, 'sec-fetch-dest': destination })).headers['Content-Range'];
  // An open range is cut to 4 MiB for audio and video elements, so 8 MiB needs a second request. A
  // shorter rest is sent as it is, and other destinations get everything they asked for.
  expect(await lengthFor('audio', 'bytes=0-')).toBe(`bytes 0-${2 ** 22 - 1}/${size}`);
  expect(await lengthFor('video', `bytes=${size - 10}-`)).toBe(`bytes ${size - 10}-${size - 1}/${size}`);
  expect(await lengthFor('empty', 'bytes=0-')).toBe(`bytes 0-${size - 1}/${size}`);
});

test('without a valid range, the whole file is sent, even if it is empty', async () => {
  expect(await ask(address('clip ü.mp4'), { range: 'bytes=5-3' })).toMatchObject({
    status: 200,
    bytes: { length: 1000 },
  });
  // With a size of 0 the last position is -1, which gives a length of 0. The handler answers
  // before it opens a stream.
  expect(await ask(address('empty.png'))).toMatchObject({ status: 200, headers: { 'Content-Length': 0 } });
  expect((await ask(address('film.mkv'))).headers).toMatchObject({ 'Content-Type': 'application/octet-stream' });
});

test('no other files on the computer can be read', async () => {
  expect(await ask(address('notes.txt'))).toMatchObject({ status: 404 });
  expect(await ask(address('missing.mp4'))).toMatchObject({ status: 404 });
  expect(await ask(encodeURIComponent(folder))).toMatchObject({ status: 404 });
  // Without encoding, only the first folder name is left of the path, and that has no servable
  // extension.
  expect(await ask(join(folder, 'film.mkv'))).toMatchObject({ status: 404 });
  expect(await ask('%E0%A4%A')).toMatchObject({ status: 404 });
  // The same file is served without an origin, so the 403 comes from the origin alone. The file
  // type is checked before it.
  expect(await ask(address('film.mkv'), { origin: 'http://evil.example' })).toMatchObject({ status: 403 });
});

// "%2f" survives the parsing of the address and becomes a slash only when decoded. The path then
// leads to "/app/package.json", outside the page folder, and is refused.
test.each([
  ['/assets/vision_wasm_internal-aB_3-x.wasm', true],
  ['/models/selfie_segmenter.tflite', true],
  ['/models/other.tflite', false],
  ['/assets/vision_wasm_internal-1.css', false],
  ['/models/..%2f..%2fpackage.json', false],
  ['/', false],
])('a page may read %s of the bundle: %s', (path, readable) => {
  expect(resolveBundledAsset('/app/dist', ORIGIN, `${ORIGIN}${path}`) !== undefined).toBe(readable);
  // Even the readable paths are refused when the address has another origin.
  expect(resolveBundledAsset('/app/dist', ORIGIN, `https://web.example${path}`)).toBeUndefined();
});
