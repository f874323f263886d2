import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Fields } from '../../bridge/reading';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { bytes, png } from '../testing/pictures.fixture';
import { startUserServer, tokenFor, type UserServer } from '../testing/userServer.fixture';
import { registerWatermarkHandlers } from './registerWatermarkHandlers';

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

/**
 * `picked` is the path that the file dialog returns. Without it the dialog counts as canceled.
 */
const startHost = (picked?: string) => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  // Tests set isSignedOut to play a session that ended during a request, and read from
  // `remembered` which tokens were stored, in order.
  const host = { isSignedOut: false, remembered: [] as (string | undefined)[] };
  registerWatermarkHandlers({
    bridge,
    chooseFile: async () => picked,
    clients: server.clients(),
    account: {
      claimSession: () => ({ signIn: 1, startsAnew: false }),
      // Returns false after a sign-out, as for a claim that was overtaken, and stores nothing
      // then.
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

// The limits are tested from both sides: 239 pixels on the longer side is too small, while 100 x
// 240 passes, also with an extension in capitals. The gif row contains a valid PNG, so only its
// extension can cause the refusal. 12000 x 12000 makes 144 megapixels and is refused before the
// other picture checks.
test.each([
  ['small.png', png(239, 100), { code: 'too-small' }],
  ['tall.PNG', png(100, 240), { ok: true, width: 100, height: 240, fileName: 'tall.PNG' }],
  ['logo.gif', png(500, 300), { code: 'unsupported-type' }],
  ['notes.png', bytes('This is no picture.'), { code: 'unreadable' }],
  ['wall.png', png(12000, 12000), { message: 'Image is too large. Please choose one under 40 megapixels.' }],
])('choosing %s', async (name, content, answer) => {
  const file = join(folder, name);
  writeFileSync(file, content);
  // The row's answer is spread last, so the one row with `ok: true` replaces the default refusal.
  expect(await startHost(file).ask('choose-image')).toMatchObject({ ok: false, ...answer });
});

test('a huge file is refused without reading it', async () => {
  const file = join(folder, 'huge.png');
  writeFileSync(file, png(500, 300));
  // Too large for a buffer. Reading it would fail with another message.
  truncateSync(file, 5 * 1024 ** 3);
  const answer = await startHost(file).ask('choose-image');
  expect(answer.message).toBe('Image is too large. Please choose a file under 6MB.');
  expect(await startHost().ask('choose-image')).toMatchObject({ ok: false, canceled: true });
});

test('a change returns the changed account, and a late answer signs nobody in', async () => {
  const renewed = tokenFor({ user: { _id: 'ines', watermarkURL: 'https://files.example/own.png' } });
  // The upload answers with a new token nested in `data`, and the display change answers without
  // any token. This covers both ways to find the token to store.
  server.answers['POST images/upload'] = () => ({ body: { data: { accessToken: renewed } } });
  server.answers['POST subscription/watermark/display'] = () => ({ body: {} });
  const host = startHost();
  const own = tokenFor({ _id: 'ines' });
  const uploaded = await host.ask('upload', { token: own, userId: 'ines', base64: 'data:image/png;base64,AA' });
  expect(uploaded).toMatchObject({ ok: true, token: renewed, user: { watermarkURL: 'https://files.example/own.png' } });
  expect(server.asked('POST images/upload')[0]?.body).toEqual({
    userId: 'ines',
    type: 'watermark',
    base64: 'data:image/png;base64,AA',
  });
  expect(await host.ask('display', { token: own, userId: 'ines', displayLogo: false })).toMatchObject({ token: own });
  // The upload stored the new token. The display change had none in its answer, so the token that
  // was sent is stored again.
  expect(host.remembered).toEqual([renewed, own]);

  // No answer is prepared for this path, so the server's own error message must reach the caller.
  expect(await host.ask('reset-default', { token: own, userId: 'ines' })).toMatchObject({
    ok: false,
    message: 'Nothing answers POST subscription/watermark/reset-default.',
  });
  // The service still answers this request successfully, but the session refuses the result, so
  // the caller gets the stale answer instead of an account.
  host.isSignedOut = true;
  expect(await host.ask('display', { token: own, userId: 'ines', displayLogo: true })).toMatchObject({ stale: true });
});
