/*
 * Drives the broadcast routes of a test service from outside, over HTTP and a socket, and compares
 * the answers and events with what `service.mediaServer()` holds. The usual path is `ingest` to
 * open a broadcast, `whip` to publish with the address and token from that answer, `active` or a
 * followed socket to see it go live, and `rtmp/end-stream` or a reported media event to finish it.
 * Service, account and token are replaced before each test, so no broadcast carries over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, type Fields } from '../http/fields';
import { nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let owner: Fields;
let token: string;
beforeEach(async () => {
  service = await startTestService();
  // The address given here comes back as the server of the account's connected destination in the
  // test on addresses below.
  owner = (await service.steer('accounts', { rtmpAddress: 'rtmp://127.0.0.1:1935/live' })).body;
  token = String(owner.accessToken);
});
afterEach(() => service.end());

/**
 * The slash at the end of `serverURL` is deliberate input: the media server is expected to get the
 * address without it.
 */
const CUSTOM = {
  key: 'Custom RTMP:rtmp::rtmp://127.0.0.1/app:secret',
  platform: 'Custom RTMP',
  platformType: 'custom',
  destinationName: 'Backup',
  serverURL: 'rtmp://127.0.0.1/app/',
  streamKey: 'secret',
};
/**
 * Fields in `given` override the defaults, and `as` chooses the sign-in, which matters wherever
 * two sign-ins of one account compete.
 */
const ingest = (given: object = {}, as = token) =>
  service.mediaApi('POST', 'webrtc/owner-ingest', { selectedDestinations: [CUSTOM], title: 'Harbour', ...given }, as);
/**
 * Without `address` the request goes to the `whipUrl` of the answer. A DELETE needs the address
 * from the `location` header instead, and carries neither a body nor a content type.
 */
const whip = (answer: Fields, method = 'POST', address?: string) => {
  const { whipUrl, authorization } = asFields(answer.ingest);
  return fetch(address ?? String(whipUrl), {
    method,
    headers: {
      'x-app-version': '3.0.0',
      authorization: `Bearer ${asFields(authorization).token}`,
      ...(method === 'POST' && { 'content-type': 'application/sdp' }),
    },
    ...(method === 'POST' && { body: 'v=0\r\n' }),
  });
};
const follow = (streamId: unknown, as = token) =>
  service.connect(service.addresses.media, { query: { streamId }, auth: { token: as } });
const active = async () => (await service.mediaApi('GET', 'rtmp/active-live', undefined, token)).body;

test('a broadcast is live when its media arrives, and ends once', async () => {
  const quality = { resolution: '1920x1080', fps: 60, videoBitrate: 8000, audioBitrate: 160 };
  const { body } = await ingest({ quality, isLandscape: false });
  expect(body.ingest).toMatchObject({
    video: { width: 1080, height: 1920, frameRate: 60, maxBitrateKbps: 8000 },
    audio: { sampleRate: 48000, channels: 2, bitrateKbps: 160 },
  });
  const socket = follow(body.streamId);
  await nextEvent(socket, 'connect');
  // Opening a broadcast does not put it on air: `startedAt` is still unset, so `findLive` passes
  // over it.
  expect(await active()).toMatchObject({ isVero: false });

  // The wait is created before publishing, because the event could otherwise arrive while nobody
  // listens.
  const live = nextEvent(socket, 'stream-live');
  const published = await whip(body);
  expect(published.status).toBe(201);
  const location = published.headers.get('location') ?? '';
  expect(location).toMatch(`${service.addresses.media}/webrtc/whip/${body.streamId}/`);
  await live;
  expect(await active()).toMatchObject({ isVero: true, streamId: body.streamId, title: 'Harbour' });
  expect(JSON.stringify(await active())).not.toContain('secret');
  expect(service.printed()).not.toContain('secret');

  // Removing the WHIP session does not end the broadcast, which is why the first `end` below still
  // finds it running.
  expect((await whip(body, 'DELETE', location)).status).toBe(200);
  const finished = nextEvent(socket, 'stream-finished');
  const end = () => service.mediaApi('POST', 'rtmp/end-stream', { streamId: body.streamId }, token);
  expect((await end()).body).toMatchObject({ ended: true, alreadyEnded: false });
  await finished;
  expect((await end()).body).toMatchObject({ ended: true, alreadyEnded: true });
  // The second `end` took the path for a broadcast that is not running, so the media server was
  // asked to close it once.
  expect(service.mediaServer().closed).toEqual([body.streamId]);
  expect((await whip(body)).status).toBe(410);
  expect(await active()).toMatchObject({ isVero: false, streamId: '' });
});

test('a new broadcast opens only when one that is just ending has let go of its destinations', async () => {
  const { streamId } = (await ingest()).body;
  const socket = follow(streamId);
  await nextEvent(socket, 'connect');
  const ending = service.mediaApi('POST', 'rtmp/end-stream', { streamId }, token);
  // `end` sends this event before it waits for the media server to close, so at this moment the
  // old sender may still be connected.
  await nextEvent(socket, 'stream-finished');
  await ingest();
  // `open` waits for the promise kept in `leaving`, so the old broadcast must be closed by the
  // time `ingest` answers.
  expect(service.mediaServer().closed).toEqual([streamId]);
  await ending;
});

test('a new broadcast of the same sign-in replaces the old one', async () => {
  const first = (await ingest()).body;
  const socket = follow(first.streamId);
  await nextEvent(socket, 'connect');
  await whip(first);
  const finished = nextEvent(socket, 'stream-finished');
  // Whichever request is handled second finds the other's broadcast running and ends it as
  // replaced. The order is not fixed, so the statuses are sorted before they are compared.
  const [one, other] = await Promise.all([ingest(), ingest()]);
  expect(await finished).toEqual({ reason: 'webrtc_owner_replaced_by_new_broadcast' });
  const accepted = await Promise.all([whip(one.body), whip(other.body)]);
  expect(accepted.map(({ status }) => status).sort()).toEqual([201, 410]);
  expect(service.mediaServer().destinations.size).toBe(1);
});

test('another sign-in cannot take over what is on air, unless the service says so', async () => {
  await whip((await ingest()).body);
  // Another sign-in is refused only while the broadcast has a `startedAt`, so the test must wait
  // until it is on air.
  await vi.waitFor(async () => expect(await active()).toMatchObject({ isVero: true }));
  const password = await service.encrypt(String(owner.password));
  const elsewhere = (await service.user('POST', 'auth/login', { email: owner.email, token: password })).body;
  const refused = await ingest({}, String(elsewhere.accessToken));
  expect(refused.headers.get('x-error-code')).toBe('VERO_OPEN_ON_ANOTHER_DEVICE');
  expect(refused.body).toMatchObject({ title: 'Vero open on another device', message: expect.any(String) });
  await service.steer('other-device', { answer: 'replace' });
  expect((await ingest({}, String(elsewhere.accessToken))).status).toBe(200);
});

// A recovery by the first sign-in is refused with 409 if the other one ended the show as its
// owner. A loss or a failure leaves the way open. In the fourth row the broadcast has already
// failed when `end` comes, so `endShow` overwrites its reason. In the last row the recovered
// broadcast has no media yet, and counts because of its `isRecovery`.
test.each<{ name: string; events: ('lost' | 'failed' | 'recovering' | 'ended')[]; status: number }>([
  { name: 'ended it', events: ['ended'], status: 409 },
  { name: 'lost it, too', events: ['lost'], status: 200 },
  { name: 'lost it, too, and says so', events: ['failed'], status: 200 },
  { name: 'lost it, and then ended it', events: ['failed', 'ended'], status: 409 },
  { name: 'ended it while it was coming back', events: ['failed', 'recovering', 'ended'], status: 409 },
])('a broadcast that broke off and that another sign-in continued: $name', async ({ events, status }) => {
  const goLive = async (as: string) => {
    const { body } = await ingest({}, as);
    await whip(body);
    // `active` asks with the first sign-in's token, which also works for the second one because
    // the live broadcast is looked up by account.
    await vi.waitFor(async () => expect(await active()).toMatchObject({ streamId: body.streamId }));
    return String(body.streamId);
  };
  const lose = (broadcastId: string) => service.report({ kind: 'media-lost', broadcastId });
  const password = await service.encrypt(String(owner.password));
  const reserve = String(
    (await service.user('POST', 'auth/login', { email: owner.email, token: password })).body.accessToken,
  );
  lose(await goLive(token));
  let continued = await goLive(reserve);
  for (const event of events) {
    const end = { streamId: continued, hasFailed: event === 'failed' };
    // The recovery gets a new id, and the events that follow must refer to that one.
    if (event === 'recovering') continued = String((await ingest({ isRecovery: true }, reserve)).body.streamId);
    else if (event === 'lost') lose(continued);
    else await service.mediaApi('POST', 'rtmp/end-stream', end, reserve);
  }

  expect((await ingest({ isRecovery: true })).status).toBe(status);
  // The operator may begin another show at any time.
  expect((await ingest()).status).toBe(200);
});

test('each destination gets its own address, and its problems are reported by name', async () => {
  const connected = (await service.user('GET', 'users/user-accounts', undefined, token)).body;
  // The list of connected accounts must not reveal where their streams are sent.
  expect(JSON.stringify(connected)).not.toContain('rtmp://');
  const [youtube] = connected.accounts as { destinations: { destinationId: string }[] }[];
  const destinationId = String(youtube?.destinations[0]?.destinationId);
  const { body } = await ingest({ selectedDestinations: [CUSTOM, { destinationId, platform: 'YouTube' }] });
  const broadcastId = String(body.streamId);
  const targets = () => service.mediaServer().destinations.get(broadcastId) ?? [];
  expect(targets()).toMatchObject([
    { server: 'rtmp://127.0.0.1/app', streamKey: 'secret' },
    { server: 'rtmp://127.0.0.1:1935/live', streamKey: destinationId },
  ]);

  const socket = follow(broadcastId);
  await nextEvent(socket, 'connect');
  const issue = nextEvent(socket, 'stream-issue');
  // `CUSTOM` was sent without an id, so the one it was given is read from the media server.
  const customId = String(targets()[0]?.destinationId);
  service.report({ kind: 'destination-failed', broadcastId, destinationId: customId, message: 'Connection refused' });
  expect(await issue).toMatchObject({
    type: 'destination_failed',
    destinationId: customId,
    platform: 'Custom RTMP',
    destinationName: 'Backup',
    message: 'Connection refused',
  });

  // The same id with a new key is a correction of the failed destination, not another destination.
  const corrected = { ...CUSTOM, destinationId: customId, streamKey: 'corrected' };
  const sync = { streamId: broadcastId, selectedDestinations: [corrected, { destinationId }] };
  const synced = await service.mediaApi('POST', 'rtmp/sync-destinations', sync, token);
  expect(targets()).toMatchObject([{ streamKey: 'corrected' }, {}]);
  // The corrected one stays `failed` until the media server reports a start. The other has an
  // unchanged target and keeps its state, `connecting`.
  expect(synced.body.destinations).toMatchObject([{ status: 'failed' }, { status: 'connecting', publishing: false }]);
  const back = nextEvent(socket, 'stream-issue');
  // The destination that starts as planned is reported first. If it raised an issue by mistake,
  // `back` would catch that one and the check would fail.
  for (const id of [destinationId, customId])
    service.report({ kind: 'destination-started', broadcastId, destinationId: id, message: '' });
  // The other one has started as planned, which is not an issue.
  expect(await back).toMatchObject({ type: 'destination_recovered', destinationId: customId });
});

test.each([
  { name: 'no destination', selectedDestinations: [] },
  {
    name: 'a file instead of a server',
    selectedDestinations: [{ ...CUSTOM, serverURL: 'file:///etc/cron.d/x' }],
    says: 'server address',
  },
  { name: 'a blank in the key', selectedDestinations: [{ ...CUSTOM, streamKey: 'sec ret' }], says: 'stream key' },
  { name: 'somebody else’s account', selectedDestinations: [{ destinationId: '0123456789abcdef01234567' }] },
])('a broadcast is refused with $name', async ({ selectedDestinations, says = '' }) => {
  // Status and message are compared together, so a failure shows the reason for the refusal as
  // well.
  const { status, body } = await ingest({ selectedDestinations });
  expect([status, body.message]).toEqual([400, expect.stringContaining(says)]);
});

test('nobody else publishes to, follows or ends a broadcast', async () => {
  const { body } = await ingest();
  const stranger = String((await service.steer('accounts')).body.accessToken);
  // The address stays valid and just the token is replaced, so the 401 comes from the token.
  const wrongToken = { ingest: { ...asFields(body.ingest), authorization: { token: 'guessed' } } };
  expect((await whip(wrongToken)).status).toBe(401);
  const ended = await service.mediaApi('POST', 'rtmp/end-stream', { streamId: body.streamId }, stranger);
  // The stranger has a valid sign-in, so it is the owner check that refuses here.
  expect(ended.status).toBe(403);
  const refusal = (await nextEvent(follow(body.streamId, stranger), 'connect_error')) as Error;
  expect(refusal.message).toBe('Unauthorized');
});

test('a broadcast whose publisher has vanished ends, even for a Studio that reconnects later', async () => {
  const { body } = await ingest();
  await whip(body);
  await vi.waitFor(async () => expect(await active()).toMatchObject({ isVero: true }));
  // `end` sets the reason before it first waits, so the next check can follow without polling.
  service.report({ kind: 'media-lost', broadcastId: String(body.streamId) });
  expect(await active()).toMatchObject({ isVero: false });
  // This socket connects after the end, so the service has to tell latecomers too, with the
  // original reason.
  expect(await nextEvent(follow(body.streamId), 'stream-finished')).toEqual({ reason: 'publisher_lost' });
});
