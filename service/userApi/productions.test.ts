/*
 * Drives productions from outside, through the user and media interfaces of a service that is
 * started afresh for each test. `service`, `host` and `production` are shared by the helpers, so a
 * request without a token of its own is made as the current host. Two clocks are moved separately:
 * `performance.now` for silence and lost connections, and `Date` for expiry and for the time since
 * a guest left. The tests therefore depend on the service reading the same clocks as they do.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, asList, type Fields } from '../http/fields';
import { claimsOf, nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let host: string;
let production: string;
// The order matters: the account needs a running service, and the production needs the token in
// `host`.
beforeEach(async () => {
  service = await startTestService();
  host = await newAccount();
  production = await openProduction();
});
afterEach(async () => {
  // Puts back the real `Date` for the next test. Spies on `performance.now` are restored in the
  // tests that set them.
  vi.useRealTimers();
  await service.end();
});

const newAccount = async (given = {}): Promise<string> =>
  String((await service.steer('accounts', given)).body.accessToken);
/**
 * Returns a path rather than a bare id, so that other helpers can append to it. While the host has
 * a production open, the same path comes back.
 */
const openProduction = async (title = 'Harbour'): Promise<string> => {
  const opened = await service.user('POST', 'productions', { title, client: 'desktop' }, host);
  return `productions/${asFields(opened.body.production).id}`;
};
/**
 * Gives an empty object when the service answers without an invite, as it does for an unknown or
 * unwilling invitee. Tests use that to tell whether somebody could be invited.
 */
const invite = async (given = {}): Promise<Fields> =>
  asFields((await service.user('POST', `${production}/invites`, given, host)).body.invite);
/**
 * Fields in `given` come last and replace the defaults, for example to join under another label or
 * to add a device.
 */
const join = ({ code }: Fields, guest: string, given = {}) =>
  service.user(
    'POST',
    'productions/contributions/join',
    { inviteCode: code, sourceType: 'camera', label: 'Ana', ...given },
    guest,
  );
/** A guest who waits to be admitted. */
const arrive = async (given = {}) => arriveBy(await invite(given));
/**
 * Makes a new account for the guest and joins by the link. The same contribution is then reached
 * by two paths: the guest acts on `own` with their token, and the host decides on `seenByHost`
 * with theirs.
 */
const arriveBy = async (link: Fields) => {
  const token = await newAccount();
  const { contribution, ingest } = (await join(link, token)).body;
  const own = `productions/contributions/${asFields(contribution).id}`;
  const seenByHost = `${production}/contributions/${asFields(contribution).id}`;
  return {
    link,
    token,
    ingest: asFields(ingest),
    // Reports the guest as present. Without it, the guest counts as disconnected once the clock
    // has moved far enough.
    heartbeat: (body = {}) => service.user('POST', `${own}/heartbeat`, { status: 'vero', ...body }, token),
    leave: () => service.user('POST', `${own}/disconnect`, undefined, token),
    write: (body: string) => service.user('POST', `${own}/backstage/messages`, { body }, token),
    read: (query = '') => service.user('GET', `${own}/backstage/messages${query}`, undefined, token),
    decide: (method: string, what: string, body?: object) => service.user(method, `${seenByHost}/${what}`, body, host),
    approve: () => service.user('PATCH', `${seenByHost}/admission`, { status: 'approved' }, host),
  };
};
/**
 * Asking for this list is also a sign that the host is still there, which matters in the tests
 * that move the clock.
 */
const listGuests = async () =>
  asList((await service.user('GET', `${production}/contributions`, undefined, host)).body.contributions);
const listInvites = async () =>
  asList((await service.user('GET', `${production}/invites`, undefined, host)).body.invites);
/**
 * Offers a connection with no more than the first line of an SDP body. The callers look only at
 * the status: 201 for an accepted token, and an error for others.
 */
const connectTo = ({ url, token }: { url: unknown; token: unknown }) =>
  fetch(String(url), {
    method: 'POST',
    headers: { 'x-app-version': '3.0.0', authorization: `Bearer ${token}`, 'content-type': 'application/sdp' },
    body: 'v=0\r\n',
  });

test('an account has one open production, which outlives a restart of the service', async () => {
  // The new title does not open a second production. The account gets its open one back.
  expect(await openProduction('Harbour, second day')).toBe(production);
  const guest = await arrive();
  await guest.approve();
  const { dataFolder } = service;
  // The data must survive this end, because the next service starts from the same folder. The
  // module variable is replaced so that `afterEach` ends the new service.
  await service.end({ keepsData: true });
  service = await startTestService(dataFolder);
  expect(await openProduction()).toBe(production);
  expect(await listGuests()).toMatchObject([{ label: 'Ana', admissionStatus: 'approved' }]);
  await service.user('POST', `${production}/end`, undefined, host);
  // Only after an explicit end does the account get another production.
  expect(await openProduction()).not.toBe(production);
});

test('a guest waits, is admitted, taken on air and muted, and is told each time', async () => {
  const room = { productionId: production.split('/')[1] };
  const socket = service.connect(`${service.addresses.user}/rooms`, { auth: { token: host } });
  await nextEvent(socket, 'connect');
  expect(await socket.emitWithAck('join', room)).toMatchObject({ ok: true, presence: true });
  // The listener is set before the guest arrives, or the message about the arrival could be
  // missed. Changes of other kinds do not resolve the promise.
  const heard = new Promise((resolve) => socket.on('changed', ({ kind }) => kind === 'people' && resolve(kind)));
  const guest = await arrive();
  await heard;
  expect(await listGuests()).toMatchObject([{ inviteId: guest.link.id, status: 'connecting', tallyState: 'idle' }]);

  // A guest who is still waiting cannot be put on air, so this is a conflict until the admission
  // below.
  expect((await guest.decide('PATCH', 'tally', { tallyState: 'program' })).status).toBe(409);
  await guest.approve();
  await guest.decide('PATCH', 'tally', { tallyState: 'program' });
  // Only the audio is named here, and the video setting must stay as it was.
  const muted = await guest.decide('PATCH', 'controls', { audioMuted: true });
  expect(muted.body.contribution).toMatchObject({ remoteAudioMuted: true, controls: { videoMuted: false } });
  // Metrics come from the guest and may be badly typed. The text '30' reaches the host as the
  // number 30, and 'soon' must not make the heartbeat fail.
  const { body } = await guest.heartbeat({ metrics: { fps: '30', rttMs: 'soon' }, videoMuted: true });
  expect(body.contribution).toMatchObject({
    admissionStatus: 'approved',
    tallyState: 'program',
    remoteAudioMuted: true,
  });
  // The search covers the whole answer, keys and values alike, so that a heartbeat never hands out
  // access to a stream.
  expect(JSON.stringify(body)).not.toContain('token');
  expect(await listGuests()).toMatchObject([{ status: 'vero', videoMuted: true, metrics: { fps: 30 } }]);
});

/**
 * Moves the clock ahead and holds it there, since `now` is read once. If the clock is already
 * moved, the jump starts from the moved time: two calls with 10000 put it 20 seconds ahead.
 */
const laterBy = (ms: number) => {
  const now = performance.now();
  return vi.spyOn(performance, 'now').mockImplementation(() => now + ms);
};

test('a link is free again when its guest has left, and keeps the place of one who lost the connection', async () => {
  const guest = await arrive();
  const other = await newAccount();
  // The link is for one guest, and that guest is still here, so a second account is refused.
  const refused = await join(guest.link, other);
  expect(refused).toMatchObject({ status: 409, body: { message: expect.stringContaining('already in use') } });
  expect(await listInvites()).toMatchObject([{ status: 'used', useCount: 1, maxUses: 1 }]);

  await guest.approve();
  // Eleven seconds of silence are enough to count as disconnected but not as gone, so the place
  // stays taken and the link stays in use.
  const clock = laterBy(11_000);
  expect(await listGuests()).toMatchObject([{ status: 'disconnected' }]);
  expect((await join(guest.link, other)).status).toBe(409);
  // The same account gets its place back without a new admission, even from another device.
  expect((await join(guest.link, guest.token, { deviceId: 'another' })).body.contribution).toMatchObject({
    admissionStatus: 'approved',
  });
  clock.mockRestore();
  // Leaving on purpose frees the link at once, unlike the silence above.
  await guest.leave();
  expect(await listInvites()).toMatchObject([{ status: 'active', useCount: 0 }]);
  expect((await join(guest.link, other)).status).toBe(200);
  // Somebody else has taken it meanwhile, but the host has let this guest in before.
  expect((await join(guest.link, guest.token)).status).toBe(200);
  // The exception above is for a guest who was let in before. For a newcomer the link is full.
  expect((await join(guest.link, await newAccount())).status).toBe(409);
});

test('a guest who is silent for a minute has gone', async () => {
  const guest = await arrive();
  // The host is still there, and asks for the list every ten seconds.
  for (let asked = 0; asked < 6; asked += 1) {
    // The jumps add up to 60 seconds over the six rounds. The guest sends nothing, while each list
    // request keeps the host present.
    laterBy(10_000);
    await listGuests();
  }
  const clock = laterBy(10_000);
  // At 70 seconds the limit is passed. The service removes the guest at its own next look, not
  // during the request, hence the repeated asking.
  await vi.waitFor(async () => expect(await listGuests()).toEqual([]), 3000);
  // The late heartbeat is still answered, and tells the guest why the place has ended.
  expect((await guest.heartbeat()).body.contribution).toMatchObject({ status: 'disconnected', endedReason: 'away' });
  clock.mockRestore();
});

test('a guest whose line fails together with that of the host is back without being asked', async () => {
  const guest = await arrive();
  await guest.approve();
  const startedAt = performance.now();
  const clock = vi.spyOn(performance, 'now');
  // Four steps lead to 180 seconds, three times the silence that ends a guest's place. Nobody
  // calls the service meanwhile, so the host appears lost as well.
  for (let seconds = 45; seconds <= 180; seconds += 45) {
    clock.mockReturnValue(startedAt + seconds * 1000);
    // The service looks after its productions twice a second.
    await new Promise((looked) => setTimeout(looked, 600));
  }
  // The guest is kept as disconnected instead of removed, because the host was silent too. This
  // request is the host's first sign of life.
  expect(await listGuests()).toMatchObject([{ status: 'disconnected' }]);
  expect((await join(guest.link, guest.token)).body.contribution).toMatchObject({ admissionStatus: 'approved' });
  clock.mockRestore();
});

test('guests wait ten minutes for a lost host, also those who have come since', async () => {
  const guests = [await arrive()];
  // Made beforehand, because creating it during the wait would show the service that the host is
  // back.
  const link = await invite();
  const startedAt = performance.now();
  const clock = vi.spyOn(performance, 'now');
  /** All guests keep reporting. */
  const reasonsAfter = async (seconds: number) => {
    // Counts from the fixed start, unlike `laterBy`, so calling it repeatedly with the same number
    // does not move the clock further.
    clock.mockReturnValue(startedAt + seconds * 1000);
    const told = await Promise.all(guests.map(async ({ heartbeat }) => (await heartbeat()).body.contribution));
    return told.map((contribution) => asFields(contribution).endedReason);
  };
  // Steps of 50 seconds keep the guests' heartbeats within the minute after which they would be
  // gone themselves. The last step is at 550, still short of ten minutes.
  for (let seconds = 50; seconds < 600; seconds += 50) {
    expect(await reasonsAfter(seconds)).toEqual(guests.map(() => null));
    // The second guest comes only now, so their ten minutes begin at 50 seconds.
    if (seconds === 50) guests.push(await arriveBy(link));
  }
  // At 620 seconds the first guest has waited longer than 600. The second has waited 570, and
  // stays.
  await vi.waitFor(async () => expect(await reasonsAfter(620)).toEqual(['host-gone', null]), 3000);
  clock.mockRestore();
});

test('whoever was let in comes back by the same link: at once to their place, later by the door, and also when it has run out', async () => {
  const guest = await arrive({ expiresInMinutes: 60 });
  await guest.approve();
  await guest.decide('PATCH', 'controls', { audioMuted: true });
  const [before] = await listGuests();
  const comeBack = async (seconds: number) => {
    await guest.leave();
    // Only `Date` is faked, so requests and real timers keep running. `Date.now()` already
    // includes earlier jumps, which therefore add up.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 });
    return join(guest.link, guest.token);
  };
  // In each case the same contribution must come back, with the mute that the host had set.
  const here = { id: before?.id, remoteAudioMuted: true };
  // After 30 seconds the guest is still admitted. After 90, in the next step, they keep the place
  // but must be admitted again.
  expect((await comeBack(30)).body.contribution).toMatchObject({ ...here, admissionStatus: 'approved' });
  expect((await comeBack(90)).body.contribution).toMatchObject({ ...here, admissionStatus: 'pending' });
  await guest.approve();
  // By now the jumps come to 7320 seconds, 122 minutes, so the link of 60 minutes has run out. Its
  // former guest may still knock.
  expect((await comeBack(2 * 60 * 60)).body.contribution).toMatchObject({ ...here, admissionStatus: 'pending' });
  // The guest leaves first, so that the refusal of the newcomer below comes from the expiry and
  // not from a link in use.
  await guest.leave();
  expect((await join(guest.link, await newAccount())).status).toBe(410);
});

test('a declined guest may ask again, a removed one not by the same link', async () => {
  const guest = await arrive();
  await guest.decide('PATCH', 'admission', { status: 'declined' });
  expect(await listGuests()).toEqual([]);
  // The declined guest learns of the decision from the answer to their heartbeat.
  expect(await guest.heartbeat()).toMatchObject({ status: 403, body: { message: 'The host did not let you in.' } });
  await join(guest.link, guest.token);
  const [again] = await listGuests();
  // The second request is counted, so the host can see that this guest has asked before.
  expect(again).toMatchObject({ askedAgain: 1, admissionStatus: 'pending' });

  const removed = await service.user('POST', `${production}/contributions/${again?.id}/revoke`, undefined, host);
  expect(removed.body.contribution).toMatchObject({ status: 'revoked' });
  // Removal shuts out the person, not the link: the same code still works for another account in
  // the next line.
  expect((await join(guest.link, guest.token)).status).toBe(403);
  expect((await join(guest.link, await newAccount())).status).toBe(200);
});

test('a link that admits everybody stops doing so once one of them was removed', async () => {
  // Room for three, or the later newcomers would be refused because the link is in use, and their
  // admission would show nothing.
  const guest = await arrive({ autoApprove: true, maxUses: 3 });
  const comeBy = async (link: Fields) => (await join(link, await newAccount())).body.contribution;
  expect(await comeBy(guest.link)).toMatchObject({ admissionStatus: 'approved', autoApproved: true });
  await guest.decide('POST', 'revoke');
  // The removal switches automatic admission off for this link alone. A new link admits at once
  // again, as the next line shows.
  expect(await comeBy(guest.link)).toMatchObject({ admissionStatus: 'pending', autoApproved: false });
  expect(await comeBy(await invite({ autoApprove: true }))).toMatchObject({ admissionStatus: 'approved' });
});

/** Two Studios of one account, each with its own sign-in. */
const openTwoStudios = async () => {
  // The first token comes with the account and the second from a login with its password, so both
  // belong to one account but are separate sign-ins.
  const { email, password, accessToken } = (await service.steer('accounts')).body;
  const login = { email, token: await service.encrypt(String(password)) };
  const [first, second] = [accessToken, (await service.user('POST', 'auth/login', login)).body.accessToken].map(String);
  const { id: productionId } = asFields((await service.user('POST', 'productions', {}, first)).body.production);
  const path = `productions/${productionId}`;
  // The destination is on the local machine, so going live in a test reaches no outside platform.
  const target = { platformType: 'custom', serverURL: 'rtmp://127.0.0.1/app/', streamKey: 'secret' };
  const selectedDestinations = [{ ...target, key: 'Backup', platform: 'Custom RTMP', destinationName: 'Backup' }];
  return {
    first: first ?? '',
    second: second ?? '',
    path,
    // The question counts as a sign of life from the Studio that asks, so the order of calls in a
    // test can decide who leads.
    isLeading: async (token = '') =>
      asFields((await service.user('GET', `${path}/contributions?system=varbinar`, undefined, token)).body.production)
        .isLeading,
    /** Follows the production, as a Studio does while it runs. */
    follow: async (token = '') => {
      // Once it has joined, the open socket keeps this Studio present without any further
      // requests.
      const socket = service.connect(`${service.addresses.user}/rooms`, { auth: { token } });
      expect(await socket.emitWithAck('join', { productionId })).toMatchObject({ ok: true });
      return socket;
    },
    goLive: async (token = '') => {
      // Two steps are needed: the owner's ingest is requested first, and then the connection is
      // made with the address and token from the answer.
      const { body } = await service.mediaApi('POST', 'webrtc/owner-ingest', { selectedDestinations }, token);
      const { whipUrl, authorization } = asFields(body.ingest);
      await connectTo({ url: whipUrl, token: asFields(authorization).token });
    },
  };
};

test('of two Studios the first leads until it has gone, and the one on air always does', async () => {
  const { first, second, isLeading, follow, goLive } = await openTwoStudios();
  const startedAt = performance.now();
  const clock = vi.spyOn(performance, 'now');
  const pass = (seconds: number) => clock.mockReturnValue(startedAt + seconds * 1000);

  const socket = await follow(first);
  pass(60);
  // The first has made no request for a minute, but its socket is still open, so the second does
  // not take over.
  expect([await isLeading(second), await isLeading(first)]).toEqual([false, true]);
  // Listens before the sockets are dropped, so that the event cannot pass unnoticed.
  const left = nextEvent(socket, 'disconnect');
  await service.steer('drop-sockets', { of: 'rooms', sentAway: true });
  await left;
  // Five seconds after the loss at 60 the first still leads, so a short interruption changes
  // nothing. After fifteen it has lost the lead.
  pass(65);
  expect(await isLeading(second)).toBe(false);
  pass(75);
  // The first is back but does not regain the lead merely by asking. Going on air below does that.
  expect([await isLeading(second), await isLeading(first)]).toEqual([true, false]);
  await goLive(first);
  expect([await isLeading(second), await isLeading(first)]).toEqual([false, true]);
  clock.mockRestore();
});

test('the Studio that opened a webinar leads it, even after a break, and wherever the account goes on air', async () => {
  const { first, second, path, isLeading, follow, goLive } = await openTwoStudios();
  await follow(first);
  expect(await isLeading(first)).toBe(true);
  // Opening the webinar moves the lead at once, although the first Studio is present and was
  // leading.
  await service.user('PATCH', `${path}/webinar`, { state: 'open' }, second);
  expect([await isLeading(first), await isLeading(second)]).toEqual([false, true]);
  const startedAt = performance.now();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(startedAt + 12_000);
  // After twelve silent seconds the second counts as gone, and the first takes over for the time
  // being.
  expect(await isLeading(first)).toBe(true);
  // The second must be asked first: its question shows that it is back, and the lead returns to it
  // before the first asks.
  expect([await isLeading(second), await isLeading(first)]).toEqual([true, false]);
  clock.mockRestore();
  await goLive(first);
  // An open webinar outweighs being on air, the reverse of the previous test, where no webinar was
  // open.
  expect([await isLeading(second), await isLeading(first)]).toEqual([true, false]);

  await service.user('PATCH', `${path}/webinar`, { state: 'closed' }, second);
  // The first Studio is still live, so the second cannot open a webinar again, though it had
  // opened the earlier one.
  expect(await service.user('PATCH', `${path}/webinar`, { state: 'open' }, second)).toMatchObject({
    status: 409,
    body: { message: expect.stringContaining('You are live on another computer. End that broadcast first.') },
  });
});

test('a Studio that ends the production sends home only its own guests, and those who were away stay out', async () => {
  const { first, second, path, follow } = await openTwoStudios();
  await follow(first);
  const inviteBy = async (token: string) =>
    asFields((await service.user('POST', `${path}/invites`, {}, token)).body.invite);
  await join(await inviteBy(first), await newAccount(), { label: 'Ada' });
  await join(await inviteBy(second), await newAccount(), { label: 'Ben' });
  // This guest is admitted and then leaves, and would normally be let back in by the same link.
  // The end of the production must prevent that.
  const [away, link] = [await newAccount(), await inviteBy(second)];
  const place = `contributions/${asFields((await join(link, away)).body.contribution).id}`;
  await service.user('PATCH', `${path}/${place}/admission`, { status: 'approved' }, second);
  await service.user('POST', `productions/${place}/disconnect`, undefined, away);
  const { body } = await service.user('POST', `${path}/end`, undefined, second);
  // The count is 1 for Ben alone. The absent guest had already left, and Ada belongs to the first
  // Studio.
  expect(body).toMatchObject({ production: { status: 'ended' }, terminatedContributions: 1 });
  expect((await join(link, away)).status).toBe(410);
  const list = await service.user('GET', `${path}/contributions`, undefined, first);
  // The second was told that the production has ended, but for the first it goes on with its own
  // guest.
  expect(list.body).toMatchObject({ production: { status: 'draft' }, contributions: [{ label: 'Ada' }] });
  await service.user('POST', `${path}/end`, undefined, first);
  expect((await service.user('GET', `${path}/contributions`, undefined, first)).body.contributions).toEqual([]);
});

test('a guest who continues on another computer keeps the place, and the first one is told that it has lost it', async () => {
  // Here the two sign-ins act as one guest on two computers, joining the production of the shared
  // `host`.
  const { first, second } = await openTwoStudios();
  const link = await invite();
  const placeOf = ({ body }: Awaited<ReturnType<typeof join>>) => String(asFields(body.contribution).id);
  const place = placeOf(await join(link, first, { deviceId: 'laptop' }));
  // The laptop must have fallen silent before the other computer takes over its place.
  const clock = laterBy(11_000);
  expect(placeOf(await join(link, second, { deviceId: 'desktop' }))).toBe(place);
  const tell = async (token: string, what: string) =>
    (await service.user('POST', `productions/contributions/${place}/${what}`, { status: 'vero' }, token)).body;
  expect(await tell(first, 'heartbeat')).toMatchObject({ contribution: { endedReason: 'away' } });
  // The laptop no longer holds the place, so its farewell must not send the desktop away. The next
  // heartbeat proves it.
  await tell(first, 'disconnect');
  expect(await tell(second, 'heartbeat')).toMatchObject({ contribution: { status: 'vero', endedReason: null } });
  clock.mockRestore();
});

test('the end of a production ends everything of its guests', async () => {
  const guest = await arrive({ autoApprove: true });
  const { whipUrl, authorization } = guest.ingest;
  const publish = () => connectTo({ url: whipUrl, token: asFields(authorization).token });
  // The stream is connected before the end, so that there is something for the media server to
  // close.
  expect((await publish()).status).toBe(201);
  const ended = await service.user('POST', `${production}/end`, undefined, host);
  expect(ended.body).toMatchObject({ production: { status: 'ended' }, terminatedContributions: 1 });
  expect(service.mediaServer().closed).toHaveLength(1);
  // The token that worked a moment ago now gets 410, which tells the guest that the stream is over
  // rather than that the token is wrong.
  expect((await publish()).status).toBe(410);
  expect((await guest.heartbeat()).body.message).toContain('production has ended');
  expect((await join(guest.link, guest.token)).status).toBe(410);
});

test('host and guest have a token each, and nobody else reaches a stream', async () => {
  const ana = await arrive();
  const ben = await arrive();
  // Relies on the list giving Ana before Ben. The tokens here are the host's own for each guest's
  // streams, not those of the guests.
  const tokens = async () => {
    const [anaSeen, benSeen] = (await listGuests()).map(({ preview }) => asFields(preview));
    return {
      preview: anaSeen,
      host: asFields(anaSeen?.authorization).token,
      other: asFields(benSeen?.authorization).token,
    };
  };
  const feed = asFields(ana.ingest.returnFeed);
  const guest = asFields(ana.ingest.authorization).token;
  // The token is the right one, but Ana is not admitted yet, so she gets 403. A wrong token gets
  // 401 in the cases below.
  expect((await connectTo({ url: feed.whepUrl, token: guest })).status).toBe(403);
  await ana.approve();
  const { preview, host: hostToken, other } = await tokens();
  const returns = asFields(preview?.returnFeed);
  const stranger = asFields(ben.ingest.authorization).token;
  // Each address is tried with the token it belongs to and with one that is valid elsewhere or
  // invented. Host and guest tokens must not be interchangeable, nor those of two guests.
  const cases = [
    { url: ana.ingest.whipUrl, token: guest, not: hostToken },
    { url: preview?.whepPreviewUrl, token: hostToken, not: guest },
    { url: returns.whipUrl, token: hostToken, not: other },
    { url: asFields(returns.picture).whipUrl, token: hostToken, not: guest },
    { url: feed.whepUrl, token: guest, not: stranger },
    { url: asFields(feed.picture).whepUrl, token: guest, not: 'guessed' },
  ];
  for (const { url, token, not } of cases) {
    expect((await connectTo({ url, token })).status).toBe(201);
    expect((await connectTo({ url, token: not })).status).toBe(401);
  }
});

test('host and admitted guests write backstage, page by page', async () => {
  const guest = await arrive({ allowBackstageChat: true });
  const silent = await arrive();
  // The link allows the chat, but a guest who is still waiting may not write.
  expect((await guest.write('Can you hear me?')).status).toBe(403);
  await Promise.all([guest.approve(), silent.approve()]);
  // The reverse case: this guest is admitted, but by a link without the chat. Both conditions are
  // needed.
  expect((await silent.read()).status).toBe(403);

  // Spaces around the text are cut off and the line break becomes a single \n, as the older page
  // shows below.
  await guest.write(' One\r\nline ');
  for (const body of ['Two', 'Three']) await service.user('POST', `${production}/backstage/messages`, { body }, host);
  // A limit picks the newest messages but lists them from old to new, so 'One' is left for the
  // page before.
  const newest = (await guest.read('?limit=2')).body;
  expect(newest).toMatchObject({ messages: [{ body: 'Two' }, { body: 'Three' }], page: { hasMoreBefore: true } });
  const before = (await guest.read(`?limit=2&before=${asFields(newest.page).before}`)).body;
  expect(before).toMatchObject({
    messages: [{ body: 'One\nline', sender: { role: 'contributor', name: 'Ana' } }],
    page: { hasMoreBefore: false, hasMoreAfter: true },
  });
  // Going forward from the cursor of the older page gives the two newer messages again, without
  // repeating 'One'.
  const after = (await guest.read(`?after=${asFields(before.page).after}`)).body;
  expect(after).toMatchObject({ messages: [{ body: 'Two' }, { body: 'Three' }], page: { hasMoreAfter: false } });
  expect((await guest.write('x'.repeat(2001))).status).toBe(400);
});

test.each([
  { seconds: 30, how: 'loads their page again', reads: ['Welcome', 'The vote is secret'] },
  { seconds: 90, how: 'leaves and comes back later', reads: ['Thank you for waiting'] },
])('who $how reads backstage: $reads', async ({ seconds, reads }) => {
  const guest = await arrive({ allowBackstageChat: true });
  const write = (body: string) => service.user('POST', `${production}/backstage/messages`, { body }, host);
  await guest.approve();
  await write('Welcome');
  // The guest is away when the next message is written. Whether they may read it later depends on
  // how long they stay away.
  await guest.leave();
  await write('The vote is secret');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 });
  await join(guest.link, guest.token);
  // Needed after 90 seconds, when the guest has to wait at the door again. After 30 seconds they
  // are still admitted.
  await guest.approve();
  if (seconds > 60) await write('Thank you for waiting');
  // After 90 seconds neither the earlier messages nor those of the absence are shown, only what
  // was written after the new admission.
  expect(asList((await guest.read()).body.messages).map(({ body }) => body)).toEqual(reads);
});

test('a guest who has lost the line reads afterwards what the host wrote meanwhile', async () => {
  const guest = await arrive({ allowBackstageChat: true });
  await guest.approve();
  // Two jumps make 62 seconds of silence for the guest. The list request between them keeps the
  // host present. After a single long jump the host would seem lost too, and the guest would be
  // kept.
  laterBy(31_000);
  await listGuests();
  const clock = laterBy(31_000);
  await vi.waitFor(async () => expect(await listGuests()).toEqual([]), 3000);
  clock.mockRestore();
  await service.user('POST', `${production}/backstage/messages`, { body: 'We vote now' }, host);
  await join(guest.link, guest.token);
  await guest.approve();
  // The guest never left on purpose, so the message from the meantime is shown, unlike in the test
  // above.
  expect((await guest.read()).body.messages).toMatchObject([{ body: 'We vote now' }]);
});

test('a named invitation waits two minutes for its addressee', async () => {
  const invitee = await newAccount({ nickname: 'ben', fullName: 'Ben' });
  const answer = (id: unknown, action: string, as = invitee) =>
    service.user('POST', `productions/invitations/${id}/${action}`, {}, as);
  const pending = async () =>
    asList((await service.user('GET', 'productions/invitations/pending', undefined, invitee)).body.invitations);
  // An unknown name gives no invite, and the answer is no different from that for a person who
  // does not wish to be invited.
  expect(await invite({ invitee: 'nobody' })).toEqual({});

  // The leading @ and the capital do not matter: this finds the nickname 'ben'.
  const accepted = await invite({ invitee: '@Ben' });
  const declined = await invite({ invitee: 'ben' });
  const late = await invite({ invitee: 'ben' });
  expect(await pending()).toMatchObject([{ id: accepted.id, production: { title: 'Harbour' } }, {}, {}]);
  // An invitation can be answered only by its addressee. To anyone else, even the host who made
  // it, it looks expired.
  expect((await answer(accepted.id, 'accept', host)).status).toBe(410);
  const { code } = asFields((await answer(accepted.id, 'accept')).body.invite);
  // The answer may have been lost.
  expect(await pending()).toHaveLength(3);
  expect((await answer(accepted.id, 'accept')).body.invite).toEqual({ code });
  // The code is tied to the invited account, so passing it on does not help.
  expect((await join({ code }, await newAccount())).status).toBe(403);
  expect((await join({ code }, invitee)).status).toBe(200);
  await answer(declined.id, 'decline');

  // One second past the two minutes. The third invitation, still unanswered, runs out.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000 });
  expect(await pending()).toEqual([]);
  expect((await answer(late.id, 'accept')).status).toBe(410);
  // Declining revokes the link, whereas silence lets it expire and leaves the response as pending.
  expect(await listInvites()).toMatchObject([
    { invitee: { response: 'accepted' } },
    { status: 'revoked', invitee: { response: 'declined' } },
    { status: 'expired', invitee: { response: 'pending' } },
  ]);
});

test('a person is found by their address, however its domain is written', async () => {
  // The account is stored with the ASCII form of the domain, and the invitation uses its Unicode
  // form. An active invite shows that both led to the same person, since an unknown one would give
  // an empty object.
  await newAccount({ email: 'mona@xn--mgbh0fb.xn--wgbh1c' });
  expect(await invite({ invitee: 'mona@مثال.مصر' })).toMatchObject({ status: 'active' });
});

test('an account decides who may invite it by name', async () => {
  const ben = await newAccount({ nickname: 'ben' });
  // The host's own data is read from the claims of the token, to compare it with the person that
  // the settings show.
  const { _id: id, nickname, email, fullName: name } = asFields(claimsOf(host).user);
  const settings = async (method = 'GET', path = '', body?: object) =>
    (await service.user(method, `users/invite-settings${path}`, body, ben)).body.settings;
  // Makes a real invitation each time and judges by whether any fields came back.
  const isInvited = async () => Object.keys(await invite({ invitee: 'ben' })).length > 0;
  expect(await settings()).toEqual({ mode: 'anyone', allow: [], blocked: [], autoJoinOwnVero: false });

  await settings('PUT', '', { mode: 'nobody' });
  expect(await isInvited()).toBe(false);
  await settings('PUT', '', { mode: 'list' });
  // The list is still empty, so this mode admits nobody yet.
  expect(await isInvited()).toBe(false);
  const person = { id, nickname, name };
  expect(await settings('POST', '/allow', { identifier: email })).toMatchObject({ allow: [person] });
  const invitation = await invite({ invitee: 'ben' });
  await service.user('POST', `productions/invitations/${invitation.id}/decline`, {}, ben);
  // Declining has blocked the host, and the block outweighs the place on the allow list. Once it
  // is lifted below, that entry works again.
  expect(await isInvited()).toBe(false);
  expect(await settings()).toMatchObject({ blocked: [person] });
  expect(await settings('DELETE', `/block/${id}`)).toMatchObject({ blocked: [] });
  expect(await isInvited()).toBe(true);
  expect(await settings('DELETE', `/allow/${id}`)).toMatchObject({ allow: [] });
});

test('a phone that goes live invites the computer of its account, and has a production of its own', async () => {
  const phone = { title: 'Phone', device: 'phone' };
  const { id } = asFields((await service.user('POST', 'productions', phone, host)).body.production);
  expect(production).not.toBe(`productions/${id}`);
  // Opening one for the phone has not replaced the production of the computer.
  expect(await openProduction()).toBe(production);
  await service.user('POST', `productions/${id}/invites`, { ownComputer: true, autoApprove: true }, host);
  // Switched on after the invitation was made, yet the pending invitation below already says that
  // it joins by itself.
  await service.user('PUT', 'users/invite-settings/own-live', { autoJoinOwnVero: true }, host);
  const pending = async (query: string) =>
    (await service.user('GET', `productions/invitations/pending${query}`, undefined, host)).body.invitations;
  // The invitation to the own computer is listed only for a client that names itself as the
  // desktop Studio. Without that, the list stays empty.
  expect(await pending('?client=studio_desktop')).toMatchObject([{ ownVero: true, autoJoin: true }]);
  expect(await pending('')).toEqual([]);
});

test('nobody else steers a production', async () => {
  const guest = await arrive();
  // A waiting guest is the closest case to a host: signed in and known to this production, but
  // still without any right to manage it.
  const as = guest.token;
  for (const path of ['invites', 'contributions', 'backstage/messages'])
    expect((await service.user('GET', `${production}/${path}`, undefined, as)).status).toBe(403);
  expect((await service.user('POST', `${production}/end`, undefined, as)).status).toBe(403);
});

test.each([
  [{}, true],
  [{ webinarRole: 'attendee' }, false],
])('the link of an invite, opened with %j, leads to the Studio in the browser: %s', async (given, isLed) => {
  const { code, universalLink } = await invite(given);
  // The whole address is put in lower case, since a link must still work after its letters have
  // been changed on the way.
  const shown = await (await fetch(String(universalLink).toLowerCase())).text();
  // The quotation mark at the end makes sure that the link stops right after the code.
  expect(shown.includes(`/?join=${String(code).toLowerCase()}"`)).toBe(isLed);
});
