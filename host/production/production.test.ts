/*
 * Runs the production, invitation and invite-settings handlers through the bridge against a test
 * server, and checks both what the page is told and what the service was sent. `ask` scripts one
 * reply in `server.answers`, starts a fresh host and returns its answer with the last request
 * body. Tests that need several calls to one host use `startHost` directly. The server is shared
 * by the whole file, so scripted replies stay in place until a test replaces them, and requests
 * are counted from a known starting point or under ids that only one test uses.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import { createSignal, type Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { type Reply, startUserServer, type UserServer } from '../testing/userServer.fixture';
import { registerInviteSettingsHandlers } from '../user/inviteSettingsHandlers';
import { registerProductionHandlers } from './productionHandlers';

const token = 'token';
/**
 * These ids have the form that the handlers accept. The table of refusals below shows that 23
 * characters, or 24 times the letter 'g', are not enough.
 */
const productionId = 'a'.repeat(24);
const contributionId = 'c'.repeat(24);
const inviteId = 'b'.repeat(24);
const production = { id: productionId };
const contribution = { id: contributionId };
const ofContribution = { productionId, contributionId };
/**
 * The controls, admission and webinar role of one guest are all changed below this path.
 */
const guest = `productions/${productionId}/contributions/${contributionId}`;

let server: UserServer;
beforeAll(async () => {
  server = await startUserServer();
});
afterAll(() => server.stop());

/**
 * Each host gets its own bridge and handlers, so it starts with no contributions and remembers
 * nothing about the service. The token comes from the payload alone: a payload without one stands
 * for a signed-out user.
 */
const startHost = (isEnabled = true) => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  // Kept in a variable because a test emits it to simulate a page that is gone. The signal for
  // navigation is never emitted.
  const pageGone = createSignal<[reason: string]>();
  const given = {
    bridge,
    clients: server.clients(),
    log: { info: () => {}, warn: () => {} } as never,
    account: { tokenFromPayload: (payload: unknown) => (payload as { token?: string }).token ?? '' },
    mainWindow: { onPageGone: pageGone.listen, onPageNavigated: createSignal().listen },
  };
  // Shows whether `start` or `stop` of the power saving was called last, not how often.
  const awake = { isAwake: false };
  // The first call only builds the callback. The flag changes when the host runs it.
  const keepAwake = (isAwake: boolean) => () => void Object.assign(awake, { isAwake });
  const host = registerProductionHandlers({
    ...given,
    urls: { FEATURE_REMOTE_GUESTS: isEnabled },
    powerSave: { start: keepAwake(true), stop: keepAwake(false) },
  });
  registerInviteSettingsHandlers(given);
  return {
    ...host,
    awake,
    pageGone,
    // The page is an empty object, since these handlers are judged by channel and payload only.
    ask: (channel: string, payload: object) => bridge.call(channel, payload, {} as Page),
  };
};

/** Calls one channel of a host. `sent` is the last request that reached the service. */
const ask = async (channel: string, payload: object, call = '', reply: Reply = {}, isEnabled = true) => {
  // Without `call` nothing is scripted, which suits requests that are refused before they are
  // sent.
  if (call) server.answers[call] = () => reply;
  // The server also remembers the requests of earlier tests, so only those after this point are
  // read. If there are none, `sent` is undefined.
  const before = server.asked(call).length;
  const answer = await startHost(isEnabled).ask(channel, payload);
  return { answer, sent: server.asked(call).slice(before).at(-1)?.body };
};

test('a service that does not know what a recording is still lists the guests', async () => {
  const list = `GET productions/${productionId}/contributions`;
  // The two replies differ only in the query: the list with `recording=true` is refused, and the
  // plain list works.
  server.answers[`${list}?recording=true`] = () => ({ status: 400, body: { message: 'Unknown parameter.' } });
  server.answers[list] = () => ({ body: { production, contributions: [contribution] } });
  // Both calls must go to the same host, because what it learned about the service is lost with
  // it. `ask` would start a new one each time.
  const host = startHost();
  const listed = () => host.ask('production:contributions', { token, productionId, isRecording: true });
  expect([await listed(), await listed()]).toMatchObject(Array(2).fill({ ok: true, contributions: [contribution] }));
  // Two successful lists but only one request with `recording`: the first call fell back to the
  // plain list, and the second started there.
  expect(server.asked(`${list}?recording=true`)).toHaveLength(1);
});

test('no request is sent when the feature is off or nobody is signed in', async () => {
  // This request has no token either, so `disabled` in the answer also proves that the feature
  // switch is checked before the sign-in.
  const disabled = await ask('production:end', {}, '', {}, false);
  expect(disabled.answer).toMatchObject({ ok: false, disabled: true });
  const { answer } = await ask('production:end', {});
  expect(answer).toMatchObject({ authInvalid: true, message: 'User token is missing. Please sign in again.' });
});

// Most of these values are near misses: the string 'true' instead of a boolean, ' open' with a
// space, an id that is one character short. `send-backstage-message` accepts either of its two
// ids, so it is refused only when both are absent.
test.each([
  ['production:end', { productionId: ' ' }, 'productionId is required.'],
  ['production:set-contribution-tally', { ...ofContribution, tallyState: 'live' }, /must be Idle, Preview, or Vero/],
  ['production:set-contribution-controls', { ...ofContribution, audioMuted: 'true' }, /must be a boolean/],
  ['production:set-contribution-controls', ofContribution, /must be a boolean/],
  ['production:set-contribution-admission', { ...ofContribution, status: 'maybe' }, /approved or declined/],
  ['production:send-backstage-message', { text: 'Hi' }, 'productionId or contributionId is required.'],
  ['production:join-contribution', { inviteCode: 'ABC123', sourceType: 'program' }, /camera, screen, or composed/],
  ['production:host-mic', { productionId: 'a'.repeat(23) }, 'productionId is required.'],
  ['production:post-vero-comments', { productionId, comments: [{ type: 'comment' }] }, /comments are required/],
  ['production:configure-webinar', {}, 'productionId is required.'],
  ['production:send-webinar-chat', { productionId, body: '  ' }, 'productionId and a message are required.'],
  ['production:react-webinar-message', { productionId, messageId: inviteId, reaction: 'Clap' }, /a reaction are/],
  ['production:set-webinar-question-status', { productionId, questionId: inviteId, status: ' open' }, /a status are/],
  ['production:schedule-webinar', { scheduledFor: 'soon' }, 'Choose a date and time for the webinar.'],
  ['invite-settings:set-mode', { mode: 'Anyone' }, 'Choose who can invite you.'],
  ['invite-settings:allow', { identifier: '  ' }, 'Enter a username or email.'],
  ['invite-settings:disallow', { userId: 'a'.repeat(23) }, 'Unknown person.'],
  ['invitations:accept', { inviteId: 'g'.repeat(24) }, 'Unknown invitation.'],
])('%s with %j is refused before anything is sent', async (channel, payload, message) => {
  // The token is included so that the refusal comes from the check of the input and not from a
  // missing sign-in.
  const { answer } = await ask(channel, { token, ...payload });
  // `stringMatching` turns a plain string into a pattern, so both kinds of entry in the table need
  // to match only a part of the message.
  expect(answer).toMatchObject({ ok: false, message: expect.stringMatching(message) });
});

// The payloads mix good and bad values, and `sent` shows what is left. A bad optional value is
// dropped without refusing the request: the invite keeps `maxUses: 2` but loses `autoApprove:
// 'true'` and `webinarRole: 'king'`. Text is trimmed before it is cut, so two spaces and 300
// letters become 254 letters. In the heartbeat, '30' becomes the number 30, while 'late' and null
// disappear; `Number(null)` would have reported a width of 0.
test.each([
  {
    channel: 'production:create',
    payload: {},
    call: 'POST productions',
    sent: { title: 'VarNelo Studio Production', client: 'desktop' },
    reply: production,
    answer: { ok: true, production },
  },
  {
    channel: 'production:create-invite',
    payload: { productionId, maxUses: 2, autoApprove: 'true', invitee: `  ${'x'.repeat(300)}`, webinarRole: 'king' },
    call: `POST productions/${productionId}/invites`,
    sent: { maxUses: 2, invitee: 'x'.repeat(254) },
    reply: { production, invite: { id: inviteId, deepLink: 'app://1' } },
    answer: { ok: true, production, invite: { id: inviteId, deepLink: 'app://1' } },
  },
  {
    channel: 'production:contributions',
    payload: { productionId, system: 'studio' },
    call: `GET productions/${productionId}/contributions?system=studio`,
    sent: {},
    reply: { production, contributions: [contribution] },
    answer: { ok: true, production, contributions: [contribution] },
  },
  {
    channel: 'production:set-contribution-controls',
    payload: { ...ofContribution, videoMuted: true },
    call: `PATCH ${guest}/controls`,
    sent: { videoMuted: true },
    reply: { production, contribution: { ...contribution, remoteAudioMuted: true, controls: { videoMuted: true } } },
    answer: expect.objectContaining({ ok: true }),
  },
  {
    channel: 'production:set-contribution-admission',
    payload: { ...ofContribution, status: ' approved ', declineFor: 'webinar' },
    call: `PATCH ${guest}/admission`,
    sent: { status: 'approved' },
    reply: { production, contribution: { ...contribution, admissionStatus: 'approved' } },
    answer: expect.objectContaining({ ok: true }),
  },
  {
    channel: 'production:heartbeat-contribution',
    payload: { contributionId, metrics: { fps: '30', rttMs: 'late', width: null } },
    call: `POST productions/contributions/${contributionId}/heartbeat`,
    sent: { status: 'vero', metrics: { fps: 30 } },
    reply: { contribution },
    answer: { ok: true, contribution },
  },
  {
    channel: 'production:list-backstage-messages',
    payload: { ...ofContribution, limit: 50 },
    call: `GET productions/contributions/${contributionId}/backstage/messages?limit=50`,
    sent: {},
    reply: [{ id: 'm', productionId, body: 'Hi', sender: { userId: 'u', role: 'owner', name: '' } }],
    answer: { ok: true, messages: [expect.objectContaining({ id: 'm' })] },
  },
  {
    channel: 'production:configure-webinar',
    payload: { productionId, state: 'full', waitingRoom: 'yes', micsLocked: true },
    call: `PATCH productions/${productionId}/webinar`,
    sent: { micsLocked: true },
    reply: { production },
    answer: { ok: true, production },
  },
  {
    channel: 'production:set-participant-webinar',
    payload: { ...ofContribution, role: 'host', closeMic: true, canShare: 1 },
    call: `PATCH ${guest}/webinar`,
    sent: { closeMic: true },
    reply: { contribution },
    answer: { ok: true, contribution },
  },
  {
    channel: 'production:schedule-webinar',
    payload: { title: ` ${'x'.repeat(120)}`, scheduledFor: '2030-05-01T10:00:00+01:00', durationMinutes: 30.5 },
    call: 'POST productions/webinars',
    sent: { title: 'x'.repeat(100), scheduledFor: '2030-05-01T09:00:00.000Z' },
    reply: { production, link: { code: 'AB', universalLink: 7 } },
    answer: { ok: true, production, link: null },
  },
  {
    channel: 'production:list-webinar-reactions',
    payload: { productionId },
    call: `GET productions/${productionId}/webinar/reactions`,
    sent: {},
    reply: { counts: 'many' },
    answer: { ok: true, counts: {}, recent: [] },
  },
])('$channel sends only the values from the page', async ({ channel, payload, call, sent, reply, answer }) => {
  // For the scheduled webinar, 10:00 at +01:00 is sent as 09:00 UTC, and the 30.5 minutes are left
  // out. Its reply has a number as `universalLink`, so the page gets `link: null` although the
  // production itself is fine.
  const result = await ask(channel, { token, ...payload }, call, { body: reply });
  // The whole body is compared, so a field that slips through from the page fails its row.
  // Requests with GET have an empty body; what they pass on is in the path or query of `call`.
  expect(result).toEqual({ answer, sent });
});

/**
 * A valid record as the service lists it. Tests copy it and spoil one field at a time. Its `code`
 * is there to prove that the list withholds it.
 */
const invite = {
  id: inviteId,
  productionId,
  code: 'SECRET',
  role: 'manager',
  status: 'active',
  maxUses: 1,
  useCount: 0,
  expiresAt: '2026-01-02',
  createdAt: '2026-01-01',
};
/**
 * Keys of `server.answers` consist of the method, a space and the path, with the query if there is
 * one.
 */
const invites = `GET productions/${productionId}/invites`;
const revoke = `PATCH productions/${productionId}/invites/${inviteId}/revoke`;

// The service reports success in each row, but the body does not prove that the request was
// carried out: the production has no 'ended' status or has the id 'x', the revoked invite is still
// 'active', or the list is not a list.
test.each([
  ['production:end', `POST productions/${productionId}/end`, { production }, /did not confirm termination/],
  ['production:end', `POST productions/${productionId}/end`, { production: { id: 'x', status: 'ended' } }, /confirm/],
  ['production:list-invites', invites, { production: { id: 'x' }, invites: [] }, /valid invite list/],
  ['production:revoke-invite', revoke, { production, invite }, /did not confirm the invite revocation/],
  [
    'production:list-backstage-messages',
    `GET productions/${productionId}/backstage/messages`,
    { messages: 'none' },
    /valid backstage message list/,
  ],
])('%s refuses an answer that confirms something else', async (channel, call, body, message) => {
  // All rows get both ids, so none of them can fail for lack of input.
  const { answer } = await ask(channel, { token, productionId, inviteId }, call, { body });
  expect(answer).toEqual({ ok: false, message: expect.stringMatching(message) });
});

/**
 * The empty `name` is deliberate: a sender without a name does not make the message invalid.
 */
const message = { id: 'm', productionId, body: 'Hi', sender: { userId: 'u', role: 'owner', name: '' } };
// In each row the first record is valid and the rest are not: a negative `useCount`, a numeric id,
// a sender without `userId`, or something that is no record at all.
test.each([
  ['production:list-invites', invites, 'invites', [invite, { ...invite, useCount: -1 }, null]],
  [
    'production:contributions',
    `GET productions/${productionId}/contributions`,
    'contributions',
    [contribution, { id: 7 }, null],
  ],
  [
    'production:list-backstage-messages',
    `GET productions/${productionId}/backstage/messages`,
    'messages',
    [message, { ...message, sender: { role: 'viewer' } }, 5],
  ],
])('%s: an invalid record does not affect the others', async (channel, call, list, records) => {
  const { answer } = await ask(channel, { token, productionId }, call, { body: { production, [list]: records } });
  // `toMatchObject` also compares the length of arrays, so this fails if an invalid record is
  // still in the list.
  expect(answer).toMatchObject({ ok: true, [list]: [{ id: (records[0] as { id: string }).id }] });
});

test('a list that does not arrive is abandoned in time for waiting guests', async () => {
  const call = `GET productions/${productionId}/contributions`;
  // Only `setTimeout` is replaced. The request and the server still need the other timers and real
  // input and output.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  server.answers[call] = () => {
    // Runs once the request has arrived and moves the clock by the host's whole limit for lists,
    // so the test does not wait five real seconds. The promise returned next never settles, which
    // leaves the timeout as the only way out.
    vi.advanceTimersByTime(5000);
    return new Promise(() => {});
  };
  const { answer } = await ask('production:contributions', { token, productionId });
  // Restored before the check, so a failed expectation cannot leave later tests with a stopped
  // clock.
  vi.useRealTimers();
  expect(answer).toMatchObject({ ok: false, message: expect.stringContaining('in time') });
});

test('a listed invitation contains no secrets, and only valid data about the invitee', async () => {
  // Two flaws that cost only their own field: the spaces around `userId` are trimmed, and the
  // numeric `reason` becomes null.
  const invitee = { userId: ' omar ', response: 'accepted', respondBy: '2026-01-01', reason: 7 };
  const listed = [
    { ...invite, invitee },
    { ...invite, invitee: { ...invitee, response: 'maybe' } },
  ];
  const { answer } = await ask('production:list-invites', { token, productionId }, invites, {
    body: { production, invites: listed },
  });
  const read = (answer as { invites: object[] }).invites;
  // Needs its own check, because `toMatchObject` below ignores extra fields.
  expect(read[0]).not.toHaveProperty('code');
  // `allowBackstageChat` is absent from both records, so the host supplies `true`. The unknown
  // response 'maybe' removes the whole invitee, but its invitation stays in the list.
  expect(read).toMatchObject([
    { allowBackstageChat: true, invitee: { userId: 'omar', respondBy: '2026-01-01', respondedAt: null, reason: null } },
    { invitee: null },
  ]);
});

// The same status counts or not depending on the body. A 401 with a JSON message ends the sign-in,
// and a 403 is passed on as the service's decision. With '<html>' both lose their status, so a
// network in between cannot sign the user out.
test.each([
  [
    { status: 403, body: { message: 'This guest was removed.' } },
    { status: 403, authInvalid: false },
  ],
  [
    { status: 401, body: { message: 'Who are you?' } },
    { status: 401, authInvalid: true },
  ],
  // This answer comes from a hotel's sign-in portal, not from the service.
  [
    { status: 401, body: '<html>' },
    { status: undefined, authInvalid: false },
  ],
  [
    { status: 403, body: '<html>' },
    { status: undefined, authInvalid: false },
  ],
  ['swallowed' as const, { authInvalid: false }],
])('only a refusal by the service itself counts: %j', async (reply, expected) => {
  const { answer } = await ask(
    'production:end',
    { token, productionId },
    `POST productions/${productionId}/end`,
    reply,
  );
  // The pattern asks for at least one character, so the page has a message to show for each kind
  // of failure.
  expect(answer).toMatchObject({ ok: false, message: expect.stringMatching(/./), ...expected });
});

test('an invitation that has ended has no code', async () => {
  const call = `POST productions/invitations/${inviteId}/accept`;
  // The reply has an invite without a code and no production. Accepting still succeeds, so `ok:
  // true` alone does not promise a code to join with.
  const { answer } = await ask('invitations:accept', { token, inviteId }, call, { body: { invite: {} } });
  expect(answer).toEqual({ ok: true, inviteCode: '', production: null });
  const pending = 'GET productions/invitations/pending?client=studio_desktop';
  const refused = await ask('invitations:pending', { token }, pending, { status: 401, body: { message: 'Who?' } });
  // The refusal carries an empty list too, so the page can read `invitations` in both cases.
  expect(refused.answer).toMatchObject({ ok: false, authInvalid: true, invitations: [] });
});

test('comments and the state of the microphone are sent to the room', async () => {
  const comment = { externalId: 'kick:1', type: 'comment', text: 'Hello' };
  const picture = { authorPictureUrl: '', authorName: 'a'.repeat(130) };
  // Only the first entry may reach the room. The others have an unsuitable type, no text, or are
  // not records.
  const comments = [
    { ...comment, ...picture, role: 'admin' },
    { ...comment, type: 'poll' },
    { ...comment, text: '' },
    5,
  ];
  const call = `POST productions/${productionId}/vero-comments`;
  const passed = await ask('production:post-vero-comments', { token, productionId, comments }, call, {
    body: { stored: 1 },
  });
  expect(passed.answer).toEqual({ ok: true, stored: 1 });
  // The name of 130 letters is cut to 120, the missing platform becomes 'unknown', and the empty
  // picture address and the role are left out.
  expect(passed.sent).toEqual({ comments: [{ ...comment, platform: 'unknown', authorName: 'a'.repeat(120) }] });
  const muted = await ask(
    'production:host-mic',
    { token, productionId, micMuted: 'true' },
    `POST productions/${productionId}/host-mic`,
  );
  // Only a real `true` mutes: the string 'true' is sent as false. The service's reply has no
  // content here, and the answer is still `ok`.
  expect([muted.answer, muted.sent]).toEqual([{ ok: true }, { micMuted: false }]);
});

test('the invite settings come from the service, and a refusal does not end the sign-in', async () => {
  const settings = { mode: 'list', allow: [] };
  const allow = 'POST users/invite-settings/allow';
  // The identifier is trimmed first and then cut, from 300 letters to 254.
  const added = await ask('invite-settings:allow', { token, identifier: ` ${'x'.repeat(300)}` }, allow, {
    body: { settings },
  });
  expect(added).toEqual({ answer: { ok: true, settings }, sent: { identifier: 'x'.repeat(254) } });
  const own = 'PUT users/invite-settings/own-live';
  const ownVero = await ask('invite-settings:set-own-vero', { token, autoJoinOwnVero: 'true' }, own, {
    status: 403,
    body: { message: 'Not you.' },
  });
  // As with the microphone, the string 'true' does not count as true and is sent as false.
  expect(ownVero.sent).toEqual({ autoJoinOwnVero: false });
  // A 403 refuses this one change. `authInvalid` stays false, so the user remains signed in, and
  // `settings` is null because the service sent none.
  expect(ownVero.answer).toMatchObject({ ok: false, settings: null, authInvalid: false, message: 'Not you.' });
});

test('a contribution ends with its page, even if the service answers only afterwards', async () => {
  const ingest = { protocol: 'WHIP', whipUrl: '/whip', authorization: { token: 'publish' } };
  // The first is open when the page goes, the second is still being joined, and the third is
  // joined afterwards.
  const contributions = ['1', '2', '3'].map((digit) => ({ id: digit.repeat(24) }));
  let answerSecond = () => {};
  // Holds back the reply to the second join until the test calls `answerSecond`.
  const isAnswered = new Promise<void>((resolve) => {
    answerSecond = resolve;
  });
  let joins = 0;
  server.answers['POST productions/contributions/join'] = async () => {
    // The order of arrival decides which contribution a join gets, so the test has to start its
    // joins in a fixed order.
    const joined = contributions[joins++];
    if (joins === 2) await isAnswered;
    return { body: { production, contribution: joined, ingest } };
  };
  const endsOf = contributions.map(({ id }) => `POST productions/contributions/${id}/disconnect`);
  for (const call of endsOf) server.answers[call] = () => ({ body: { contribution } });
  // Counts the disconnect requests for each contribution in order: [1, 0, 0] means that only the
  // first has been ended.
  const ended = () => endsOf.map((call) => server.asked(call).length);

  const host = startHost();
  const join = () => host.ask('production:join-contribution', { token, inviteCode: 'ABC123', sourceType: 'camera' });
  await join();
  const second = join();
  // The page may go only when the second join is at the service. Otherwise the test would not
  // cover a join that is under way.
  await vi.waitFor(() => expect(joins).toBe(2));
  host.pageGone.emit('crashed');
  // The second cannot be ended yet, because its id is known only from the reply that is still held
  // back.
  await vi.waitFor(() => expect(ended()).toEqual([1, 0, 0]));
  // This join starts after the page has gone, so it belongs to the next page and must survive the
  // late reply below.
  await join();
  answerSecond();
  await second;
  // The late reply belongs to the page that is gone, so its contribution is ended as soon as the
  // id is known. The third is untouched.
  await vi.waitFor(() => expect(ended()).toEqual([1, 1, 0]));
  // The third is still open, so ending the other two must not let the computer sleep.
  expect(host.awake.isAwake).toBe(true);
  await host.cleanup();
  expect([ended(), host.awake.isAwake]).toEqual([[1, 1, 1], false]);

  // A contribution that the service has ended is not ended again.
  const [first] = contributions;
  // Starts the count again, so the next join gets the first contribution once more.
  joins = 0;
  server.answers[`POST productions/contributions/${first?.id}/heartbeat`] = () => ({ status: 403 });
  await join();
  await host.ask('production:heartbeat-contribution', { token, contributionId: first?.id });
  expect(host.awake.isAwake).toBe(false);
  await host.cleanup();
  // The counts are the same as before the second round: the 403 made the host forget the
  // contribution, and the cleanup found nothing to end.
  expect(ended()).toEqual([1, 1, 1]);
});
