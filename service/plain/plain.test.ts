/*
 * Checks the bent answers from outside, through real calls to one running service. The tests share
 * that service and the host's token, and each turns on the differences it needs through `steer`
 * before its first call. The first two open a production, make an invite and let a second account
 * join by it, because a decision needs a guest to be about. The last one needs no production,
 * since its calls are meant to fail.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { asFields, asList, asText } from '../http/fields';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let host: string;
beforeAll(async () => {
  service = await startTestService();
  host = asText((await service.steer('accounts')).body.accessToken);
});
afterAll(() => service.end());

test('an answer has only what every service sends, and a decision only what was decided', async () => {
  await service.steer('plain', { differences: 'fields,thin' });
  const opened = await service.user('POST', 'productions', {}, host);
  const production = `productions/${asFields(opened.body.production).id}`;
  // Comparing the keys as a list makes an additional field fail the test, and a changed order too.
  expect(Object.keys(asFields(opened.body.production))).toEqual(['id', 'title', 'status']);
  const invited = await service.user('POST', `${production}/invites`, {}, host);
  const inviteCode = asFields(invited.body.invite).code;
  // The guest needs an account of their own, apart from the host's, whose token makes the
  // decisions below.
  const ana = asText((await service.steer('accounts')).body.accessToken);
  const joined = await service.user(
    'POST',
    'productions/contributions/join',
    { inviteCode, sourceType: 'camera', label: 'Ana' },
    ana,
  );
  const { id } = asFields(joined.body.contribution);

  // Fetches anew at each call, so the same helper shows the guest before and after the decisions.
  const list = async () => (await service.user('GET', `${production}/contributions`, undefined, host)).body;
  const [guest] = asList((await list()).contributions);
  expect(guest).toMatchObject({ id, admissionStatus: 'pending', preview: { authorization: expect.any(Object) } });
  for (const missing of ['inviteId', 'remoteAudioMuted', 'videoMuted', 'controls'])
    expect(guest).not.toHaveProperty(missing);

  const decide = async (what: string, body: object) =>
    (await service.user('PATCH', `${production}/contributions/${id}/${what}`, body, host)).body.contribution;
  const preview = { streamKey: expect.any(String) };
  // `toEqual` allows no further fields, so these three checks prove that an answer leaves out what
  // was not decided. The mute is sent as `audioMuted` but comes back as `remoteAudioMuted`.
  expect(await decide('admission', { status: 'approved' })).toEqual({ id, admissionStatus: 'approved', preview });
  expect(await decide('controls', { audioMuted: true })).toEqual({ id, remoteAudioMuted: true });
  expect(await decide('tally', { tallyState: 'program' })).toEqual({ id, tallyState: 'program' });
  // The short answers hide fields but lose nothing: the list shows the results of two separate
  // decisions together.
  expect(asList((await list()).contributions)[0]).toMatchObject({ remoteAudioMuted: true, tallyState: 'program' });
});

test('whoever joins again is somebody new, and what they had before stays as it was', async () => {
  await service.steer('plain', { differences: 'fresh' });
  const opened = await service.user('POST', 'productions', {}, host);
  const production = `productions/${asFields(opened.body.production).id}`;
  const invited = await service.user('POST', `${production}/invites`, {}, host);
  const inviteCode = asFields(invited.body.invite).code;
  const ana = asText((await service.steer('accounts')).body.accessToken);
  const join = async () => {
    // The same device, account and invite would normally lead back to the first place with its id.
    // With `fresh`, the second join must make a new contribution all the same.
    const given = { inviteCode, sourceType: 'camera', label: 'Ana', deviceId: 'laptop' };
    const { body } = await service.user('POST', 'productions/contributions/join', given, ana);
    return asText(asFields(body.contribution).id);
  };
  const first = await join();
  const decide = (what: string, body: object) =>
    service.user('PATCH', `${production}/contributions/${first}/${what}`, body, host);
  await decide('admission', { status: 'approved' });
  await decide('controls', { audioMuted: true });

  // The first contribution has not left at this point, so the list must hold both, the older one
  // first. The new one starts as pending and without the mute.
  const second = await join();
  const { body } = await service.user('GET', `${production}/contributions`, undefined, host);
  expect(body.contributions).toMatchObject([
    { id: first, admissionStatus: 'approved', remoteAudioMuted: true, status: 'connecting' },
    { id: second, admissionStatus: 'pending', remoteAudioMuted: false, status: 'connecting' },
  ]);
  expect(second).not.toBe(first);
});

test('a refusal is a text, and nothing changes for the programs of the service', async () => {
  await service.steer('plain', { differences: 'refusal' });
  const refused = await service.user('GET', 'productions/0123/invites', undefined, 'nobody');
  expect(refused.status).toBe(401);
  // The text must start with a word character and end with a full stop, which a JSON body in
  // braces would not.
  expect(refused.body.text).toEqual(expect.stringMatching(/^\w.*\.$/));
  // The difference is still on here. This user agent marks the caller as a program of the service,
  // so its refusal must keep the JSON `message`.
  const own = await service.call(`${service.addresses.user}/auth/hex-code`, 'GET', undefined, {
    'user-agent': 'varnelo-service',
  });
  expect(own.body.message).toEqual(expect.any(String));
});
