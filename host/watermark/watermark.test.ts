import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import type { Fields } from '../api/reading';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startUserServer, tokenFor, type UserServer } from '../testing/userServer';
import { registerWatermarkHandlers } from './registerWatermarkHandlers';
import { readImageSize } from './watermarkImage';

const bytes = (...parts: (string | number[])[]): Buffer => {
  const known = Buffer.concat(
    parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))),
  );
  return Buffer.concat([known, Buffer.alloc(Math.max(0, 40 - known.length))]);
};
const png = (width: number, height: number): Buffer => {
  const picture = bytes('\x89PNG\r\n\x1a\n', [0, 0, 0, 13], 'IHDR');
  picture.writeUInt32BE(width, 16);
  picture.writeUInt32BE(height, 20);
  return picture;
};
const HUFFMAN_TABLE = [0xff, 0xc4, 0, 4, 0xff, 0xc0];

test.each([
  ['PNG', png(500, 300), { width: 500, height: 300 }],
  [
    'progressive JPEG behind a table',
    bytes([0xff, 0xd8, ...HUFFMAN_TABLE, 0xff, 0xc2, 0, 17, 8, 1, 0x2c, 1, 0xf4]),
    { width: 500, height: 300 },
  ],
  ['JPEG that ends early', bytes([0xff, 0xd8, 0xff, 0xe0, 0xff, 0xff]), undefined],
  ['JPEG with an empty segment', bytes([0xff, 0xd8, 0xff, 0xe0, 0, 0]), undefined],
  [
    'WEBP',
    bytes('RIFF....WEBPVP8 ', [0, 0, 0, 0, 0, 0, 0, 0, 0, 0], [0xf4, 0x41, 0x2c, 0x41]),
    { width: 500, height: 300 },
  ],
  ['lossless WEBP', bytes('RIFF....WEBPVP8L', [0, 0, 0, 0, 0x2f], [0xf3, 0xc1, 0x4a, 0]), { width: 500, height: 300 }],
  [
    'extended WEBP',
    bytes('RIFF....WEBPVP8X', [0, 0, 0, 0, 0, 0, 0, 0], [0xf3, 1, 0, 0x2b, 1, 0]),
    { width: 500, height: 300 },
  ],
  ['text', bytes('This is no picture, whatever its name says.'), undefined],
])('the size of a %s', (_kind, picture, size) => expect(readImageSize(picture)).toEqual(size));

let folder = '';
let server: UserServer;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-logo-'));
  server = await startUserServer();
});
afterEach(() => {
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

const startHost = (picked?: string) => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const host = { isSignedOut: false, remembered: [] as (string | undefined)[] };
  registerWatermarkHandlers({
    bridge,
    chooseFile: async () => picked,
    clients: server.clients(),
    account: {
      claimSession: () => ({ signIn: 1, startsAnew: false }),
      rememberAuthSession: (_claim, { token }) => {
        if (!host.isSignedOut) host.remembered.push(token);
        return !host.isSignedOut;
      },
      tokenFromPayload: (payload) => String((payload as Fields).token),
    },
    diagnose: () => {},
  });
  const ask = async (channel: string, request?: Fields) =>
    (await bridge.call(`watermark:${channel}`, request, {} as Page)) as Fields;
  return Object.assign(host, { ask });
};

test.each([
  ['small.png', png(239, 100), { code: 'too-small' }],
  ['tall.PNG', png(100, 240), { ok: true, width: 100, height: 240, fileName: 'tall.PNG' }],
  ['logo.gif', png(500, 300), { code: 'unsupported-type' }],
  ['notes.png', bytes('This is no picture.'), { code: 'unreadable' }],
])('choosing %s', async (name, content, answer) => {
  const file = join(folder, name);
  writeFileSync(file, content);
  expect(await startHost(file).ask('choose-image')).toMatchObject({ ok: false, ...answer });
});

test('a huge file is refused by its size, before anybody reads it', async () => {
  const file = join(folder, 'huge.png');
  writeFileSync(file, png(500, 300));
  // Longer than a buffer can be: reading it would fail with other words.
  truncateSync(file, 5 * 1024 ** 3);
  const answer = await startHost(file).ask('choose-image');
  expect(answer.message).toBe('Image is too large. Please choose a file under 6MB.');
  expect(await startHost().ask('choose-image')).toMatchObject({ ok: false, canceled: true });
});

test('a change answers with the changed account, and nobody is brought back by a late one', async () => {
  const renewed = tokenFor({ user: { _id: 'ines', watermarkURL: 'https://files.example/own.png' } });
  server.answers['POST images/upload'] = () => ({ body: { data: { accessToken: renewed } } });
  server.answers['POST subscription/watermark/display'] = () => ({ body: {} });
  const host = startHost();
  const own = tokenFor({ _id: 'ines' });
  const uploaded = await host.ask('upload', { token: own, userId: 'ines', base64: 'data:image/png;base64,AA' });
  expect(uploaded).toMatchObject({ ok: true, token: renewed, user: { watermarkURL: 'https://files.example/own.png' } });
  expect(server.asked('POST images/upload')[0]?.body).toEqual({
    ...{ userId: 'ines', type: 'watermark', base64: 'data:image/png;base64,AA' },
  });
  expect(await host.ask('display', { token: own, userId: 'ines', displayLogo: false })).toMatchObject({ token: own });
  expect(host.remembered).toEqual([renewed, own]);

  expect(await host.ask('reset-default', { token: own, userId: 'ines' })).toMatchObject({
    ...{ ok: false, message: 'Nothing answers POST subscription/watermark/reset-default.' },
  });
  host.isSignedOut = true;
  expect(await host.ask('display', { token: own, userId: 'ines', displayLogo: true })).toMatchObject({ stale: true });
});
