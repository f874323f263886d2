/*
 * Tests the chat from outside, over HTTP and sockets, against a service started anew for each
 * test. Before each one, a fresh account opens a broadcast, whose stream id and view token the
 * helpers use. One helper listens as the Studio, one joins as a watch page, and one writes as the
 * host. What the Studio hears arrives in its own time, so the tests wait for it instead of reading
 * it at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, asList, type Fields } from '../http/fields';
import { nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let token: string;
let broadcast: Fields;
beforeEach(async () => {
  service = await startTestService();
  token = String((await service.steer('accounts')).body.accessToken);
  const destination = { serverURL: 'rtmp://127.0.0.1/app', streamKey: 'secret' };
  const ingest = { selectedDestinations: [destination], title: 'Harbour' };
  broadcast = (await service.mediaApi('POST', 'webrtc/owner-ingest', ingest, token)).body;
});
afterEach(() => service.end());

/** What the Studio hears, all events put together. */
const openStudio = async () => {
  const { streamId } = broadcast;
  const socket = service.connect(service.addresses.media, { query: { streamId }, auth: { token } });
  const heard: { items: Fields[]; viewers: unknown[] } = { items: [], viewers: [] };
  // Registered before the wait for the connection, so that the first event is not missed.
  socket.on('Chat-Data', ({ chatData, viewers }) => {
    heard.items.push(...asList(chatData));
    // Adds every count that arrives, so the list is a history and not the current state.
    for (const { count } of asList(viewers)) heard.viewers.push(count);
  });
  await nextEvent(socket, 'connect');
  return { heard, socket };
};
const watch = async (given = {}) => {
  const auth = { streamId: broadcast.streamId, token: broadcast.shortUserToken, ...given };
  const socket = service.connect(`${service.addresses.media}/audience`, { auth });
  // Whichever event comes first decides. Only connect_error brings an Error.
  const outcome = await Promise.race(['connect', 'connect_error'].map((event) => nextEvent(socket, event)));
  return { socket, isRefused: outcome instanceof Error };
};
/**
 * The comment's id is fixed, so calling this twice with the same text looks like a repeated
 * request.
 */
const comment = (value: string, as = token, streamId = broadcast.streamId) =>
  service.user('POST', 'comments/', { streamId, comment: { id: 'desktop-1', value, profileDisplayName: 'Mara' } }, as);

test('what the host writes reaches the audience, and the Studio under the id that it knows', async () => {
  const { heard } = await openStudio();
  const { socket } = await watch();
  // Listening starts before the comment is sent, or the event could pass unheard.
  const said = nextEvent(socket, 'said');
  expect((await comment(' Welcome! ')).status).toBe(200);
  expect(await said).toMatchObject({ value: 'Welcome!', profileDisplayName: 'Mara', isCommentByStreamer: true });
  await vi.waitFor(() => expect(heard.items).toMatchObject([{ id: 'desktop-1', platformName: 'varnelo' }]));
  // The answer was lost, and the Studio says the same again.
  expect((await comment(' Welcome! ')).body).toMatchObject({ comment: { id: 'desktop-1' } });
  // Silence can only be shown by waiting: if nothing is said within 100 ms, the repeated comment
  // has not reached the audience again.
  const isSilent = new Promise((resolve) => setTimeout(resolve, 100, 'silent'));
  expect(await Promise.race([nextEvent(socket, 'said'), isSilent])).toBe('silent');
});

test('viewers are counted while they watch, and heard', async () => {
  const { heard, socket: studio } = await openStudio();
  expect((await watch({ token: 'guessed' })).isRefused).toBe(true);
  const ana = await watch();
  const ben = await watch();
  // The refused page is not counted. There is no 1 either, since both pages join before the next
  // count goes out.
  await vi.waitFor(() => expect(heard.viewers).toEqual([0, 2]), 3000);
  ana.socket.emit('comment', { name: 'Ana', text: '<img src=x>' });
  ana.socket.emit('heart', {});
  const refused = nextEvent(ana.socket, 'refused');
  // One character over the limit of 500, so it must be missing from the items below.
  ana.socket.emit('comment', { name: 'Ana', text: 'x'.repeat(501) });
  expect(await refused).toContain('500 characters');
  // The markup stays as typed, and a heart without a name comes from "Viewer". The match also
  // checks the length of the list, so a further item would fail it.
  const written = [
    { type: 'comment', value: '<img src=x>', profileDisplayName: 'Ana', isCommentByStreamer: false },
    { type: 'reaction', value: '❤️', profileDisplayName: 'Viewer' },
  ];
  expect(heard.items).toMatchObject(written);
  ben.socket.disconnect();
  await vi.waitFor(() => expect(heard.viewers).toEqual([0, 2, 1]), 3000);

  // A Studio that was cut off hears again what it may have missed.
  studio.disconnect();
  const again = await openStudio();
  // The new connection gets the earlier items again, but only the present count: 1, without the 0
  // and 2 before it.
  await vi.waitFor(() => expect(again.heard).toMatchObject({ items: written, viewers: [1] }));
});

// Each case sends from a function, because token and broadcast are not set until beforeEach has
// run.
test.each([
  { name: 'without a text', status: 400, send: () => comment('  ') },
  { name: 'that is too long', status: 400, send: () => comment('x'.repeat(501)) },
  { name: 'to no broadcast', status: 404, send: () => comment('Hello', token, 'ended') },
  {
    name: 'to somebody else’s broadcast',
    status: 403,
    // Steering the accounts again gives the token of another account, which does not own this
    // broadcast.
    send: async () => comment('Hello', String((await service.steer('accounts')).body.accessToken)),
  },
])('a comment $name is refused', async ({ status, send }) => {
  expect((await send()).status).toBe(status);
});

test('a production keeps each live comment once, and knows whether its host can be heard', async () => {
  const opened = await service.user('POST', 'productions', {}, token);
  const production = `productions/${asFields(opened.body.production).id}`;
  const pass = async (...ids: string[]) => {
    const comments = ids.map((externalId) => ({ externalId, platform: 'twitch', type: 'comment', text: 'Hi' }));
    return (await service.user('POST', `${production}/vero-comments`, { comments }, token)).body.stored;
  };
  // The passes run in order. The first stores a and b and skips the second a; the next knows b,
  // skips the empty id and stores only c.
  expect([await pass('a', 'b', 'a'), await pass('b', 'c', '')]).toEqual([2, 1]);
  await service.user('POST', `${production}/host-mic`, { micMuted: true }, token);
  const { body } = await service.user('GET', `${production}/contributions`, undefined, token);
  expect(body.production).toMatchObject({ hostMicMuted: true });
});

test('a test can play an audience', async () => {
  const { heard } = await openStudio();
  const audience = { commentsPerSecond: 100, platforms: ['Twitch', 'Kick'], gifts: true, viewers: { Twitch: 12 } };
  await service.steer('audience', { ...audience, streamId: broadcast.streamId });
  // At 100 comments a second, 30 take well under a second, which leaves room on a slow machine.
  await vi.waitFor(() => expect(heard.items.length).toBeGreaterThan(30), 3000);
  await service.steer('audience', {});
  // The count of 12 is heard once, although many items arrive meanwhile.
  expect(heard.viewers).toEqual([0, 12]);
  // Comparing sets demands that both platforms appear, and no third one.
  expect(new Set(heard.items.map(({ platformName }) => platformName))).toEqual(new Set(['Twitch', 'Kick']));
  expect(heard.items.find(({ type }) => type === 'gift')).toMatchObject({ value: '', paidStars: expect.any(Number) });
});
