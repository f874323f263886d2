/*
 * Walks one account's watermark through its life on a running test service: three refused uploads,
 * a good one fetched back byte for byte, hiding, and the reset after which the address answers
 * 404. The account's state is read from the claims in each returned access token. The steps build
 * on one another, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { asFields } from '../http/fields';
import { claimsOf, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.end());

/**
 * Latin1 turns each character into one byte; in UTF-8, \x89 would become two bytes and spoil the
 * PNG signature.
 */
const PNG = Buffer.from('\x89PNG\r\n\x1a\n and its content', 'latin1');

test('a logo is saved, shown at its address, and replaced by the default', async () => {
  const { body: account } = await service.steer('accounts');
  const token = String(account.accessToken);
  const post = (path: string, body: object, userId = account.userId) =>
    service.user('POST', path, { userId, ...body }, token);
  const upload = (picture: Buffer, userId = account.userId) =>
    post('images/upload', { type: 'watermark', base64: `data:image/png;base64,${picture.toString('base64')}` }, userId);
  const userIn = ({ body }: { body: { accessToken?: unknown } }) => asFields(claimsOf(body.accessToken).user);

  expect((await upload(Buffer.from('<svg onload="alert(1)"/>'))).status).toBe(400);
  // The signature stays in front, so the type check passes and it is the size check that answers.
  expect((await upload(Buffer.concat([PNG, Buffer.alloc(6 * 1024 * 1024)]))).status).toBe(413);
  expect((await upload(PNG, 'somebody else')).status).toBe(403);

  const address = String(userIn(await upload(PNG)).watermarkURL);
  const shown = await fetch(address);
  expect(shown.headers.get('content-type')).toBe('image/png');
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(PNG);

  const hidden = userIn(await post('subscription/watermark/display', { displayLogo: false }));
  expect(hidden).toMatchObject({ watermarkURL: address, subscription: { streamingSettings: { displayLogo: false } } });
  expect(userIn(await post('subscription/watermark/reset-default', {})).watermarkURL).toBe('');
  expect((await fetch(address)).status).toBe(404);
});
