/*
 * Drives the chat from outside: payloads go in through `receive`, and the tests look at the store,
 * the forwarded comments and the composition on air. `openChat` joins a real store and canvas with
 * small fakes for the bridge, the guest room and the program. `hear` delivers payloads and then
 * moves the fake clock by 100 ms, because the state changes in batches. Tests of sending pass
 * their own `postComment`, and so decide when the answer and the echo arrive.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../store';
import { type Composition, cloneComposition, isBuiltInShown } from '../composition';
import type { DestinationRecord } from '../destinations';
import type { StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { createChat } from './createChat';

beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => void vi.useRealTimers());

type Host = NonNullable<Parameters<typeof createChat>[0]['bridge']['user']>;

/**
 * Starts on air with a stream id, and with a host that accepts every comment. `state` is spread
 * last, so a test can override any of this.
 */
const openChat = (
  state: Partial<StudioState> = {},
  postComment: NonNullable<Host['postComment']> = async () => ({ ok: true, status: 200, data: null }),
) => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    isVero: true,
    veroStreamId: 'stream',
    ...state,
  });
  const canvas = createCanvas({
    store,
    previews: createCanvasPreviews(new EventTarget() as Window),
    addLog: () => {},
    captures: { share: () => true, streamOf: () => null },
  });
  // The composition on air is a separate copy, and changes only through `program.change`. A test
  // can therefore tell an edit of the canvas from an edit of the broadcast.
  let vero: Composition = cloneComposition(store.getState());
  const log: string[] = [];
  // Holds one inner list for each call, so that tests can check how comments were grouped as well
  // as which were sent.
  const forwarded: string[][] = [];
  const chat = createChat({
    store,
    bridge: {
      user: { postComment },
      production: {
        postVeroComments: async ({ comments }) => {
          forwarded.push(comments.map(({ text }) => text));
          return { ok: true, stored: comments.length };
        },
      },
    },
    canPost: true,
    session: () => ({ token: 'token', user: null }),
    notices: { showNoticeModal: (notice) => patch(store, { noticeModal: notice }) },
    addLog: (line) => log.push(line),
    guestRoom: {
      productionId: () => 'production',
      backstage: createStore({ roomId: '', messages: [] }),
      actions: { sendBackstageMessage: async () => {} },
    },
    program: {
      change: (edit) => {
        vero = edit(vero);
      },
    },
    canvas,
  });
  // All payloads of one call arrive before the clock moves, so they can end up in the same batch.
  const hear = (...payloads: unknown[]) => {
    for (const payload of payloads) chat.receive(payload);
    vi.advanceTimersByTime(100);
  };
  const texts = () => store.getState().chatData.map(({ value }) => value);
  return { ...chat, store, canvas, vero: () => vero, log, forwarded, hear, texts, state: store.getState };
};

/**
 * Equal to the start of the fake clock. An item whose own time is unusable is expected at `SECOND
 * + 100`, after the step in `hear`.
 */
const SECOND = 1_700_000_000_000;

// An `item` of `undefined` means that the entry must be dropped. In the long text, the family
// emoji is a single visible character made of 11 UTF-16 units, so a cut inside it has to remove it
// whole.
test.each([
  {
    name: 'the fields of another platform',
    entry: { message: ' hi ', author: { name: 'Ann' }, platform: 'TELEGRAM', _id: 7 },
    item: { id: '7', value: 'hi', type: 'comment', profileDisplayName: 'Ann', platformName: 'telegram' },
  },
  {
    name: 'nothing but an emoji',
    entry: { emoji: '🔥', timestamp: '1700000000001', user: { avatar: 'https://a.example/1.png' } },
    item: {
      value: '🔥',
      type: 'reaction',
      platformName: 'varnelo',
      profileDisplayName: 'Viewer',
      timestamp: SECOND + 1,
    },
  },
  {
    name: 'a time that is in no calendar',
    entry: { value: 'hi', timestamp: 1e20 },
    item: { value: 'hi', timestamp: SECOND + 100 },
  },
  { name: 'a gift without words', entry: { type: 'gift', paidStars: '5' }, item: { value: '', paidStars: 5 } },
  {
    name: 'more than anybody reads, cut between two characters',
    entry: { value: `${'a'.repeat(1995)}👨‍👩‍👧‍👦!`, id: '__proto__' },
    item: { id: '__proto__', value: 'a'.repeat(1995) },
  },
  { name: 'a gift of nothing', entry: { type: 'gift', paidStars: 0 }, item: undefined },
  { name: 'what is no text', entry: { value: { html: 'x' }, name: 5 }, item: undefined },
])('$name', ({ entry, item }) => {
  const { hear, state } = openChat();
  // The payloads after the first hold nothing readable. They must neither throw nor add a message.
  hear({ data: { comments: [entry] } }, null, 'noise', { chatData: 'noise', viewers: 5 });
  expect(state().chatData).toEqual(item ? [expect.objectContaining(item)] : []);
});

test('all messages of one second are shown, and none twice', () => {
  const { hear, texts } = openChat();
  const said = (author: string, value: string) => ({ author: { name: author }, value, timestamp: SECOND });
  // These messages have no id and share one time. Ann's two equal ones in a single event are both
  // real, but the whole event heard again must add nothing.
  const event = { chatData: [said('Ann', 'yes'), said('Bo', 'yes'), said('Ann', 'no'), said('Ann', 'no')] };
  hear(event);
  expect(texts()).toEqual(['yes', 'yes', 'no', 'no']);
  hear(event, {
    chatData: [
      { ...said('Cy', 'old'), id: '1' },
      { ...said('Di', 'new'), id: '1', platform: 'kick' },
    ],
  });
  // The id `1` is already known from the same default platform, so this is a repeat in spite of
  // its new text. The one from kick was another message, since ids count per platform.
  hear({ chatData: [{ ...said('Cy', 'again'), id: '1' }] });
  expect(texts()).toEqual(['old', 'new', 'yes', 'yes', 'no', 'no']);
});

test('messages without id and time are never taken for the same one', () => {
  const { hear, texts, state } = openChat();
  hear(...Array.from({ length: 3 }, () => ({ chatData: [{ text: 'gg' }], reactions: [{ emoji: '🔥' }] })));
  expect([texts().filter((text) => text === 'gg').length, state().reactionCount]).toEqual([3, 3]);
});

test('a flood of hearts does not push out messages', () => {
  const { hear, texts } = openChat();
  hear({ chatData: [{ id: 'insult', value: 'an insult' }] });
  hear({ reactions: Array.from({ length: 700 }, (_, id) => ({ id: `heart-${id}`, emoji: '❤️' })) });
  // The newest 100 of the 700 hearts remain, plus the one message.
  expect(texts()).toHaveLength(101);
  expect(texts()).toContain('an insult');
});

test('a busy chat changes the state ten times a second, and keeps its newest messages', () => {
  const { receive, store, texts, state } = openChat();
  let changes = 0;
  store.subscribe(() => {
    changes += 1;
  });
  // 600 messages at 10 ms each take 6 seconds, which makes 60 batches and one more for the rest.
  // The list keeps 500 of them, while `chatArrivals` counts all 600.
  for (let number = 1; number <= 600; number += 1) {
    receive({ chatData: [{ id: number, value: number }] });
    vi.advanceTimersByTime(10);
  }
  vi.advanceTimersByTime(100);
  expect(changes).toBeLessThanOrEqual(61);
  expect([texts().length, texts()[0], state().chatArrivals]).toEqual([500, '600', 600]);
});

test('the newest report of viewers counts, and a destination that leaves takes its viewers along', () => {
  const destinations = ['youtube', 'kick'].map(
    (platform): DestinationRecord => ({
      id: `${platform}-1`,
      name: platform,
      type: 'platform',
      platform,
      enabled: true,
      status: 'VERO',
    }),
  );
  const { hear, store, state } = openChat({ destinations, veroDestinationIds: ['youtube-1', 'kick-1'] });
  const viewers = () => state().sessionAnalytics.viewerSamples.at(-1)?.count;
  const said = (...counts: [string, number][]) => ({
    viewers: counts.map(([platform, count]) => ({ platform, count })),
  });

  // 40 + 2 + 1 = 43. No destination belongs to the third platform, so its viewer stays in the sum.
  hear(said(['youtube', 40], ['kick', 2], ['varnelo', 1]));
  expect(viewers()).toBe(43);
  hear({ viewerCount: 50 });
  expect(viewers()).toBe(50);
  // A single count ends the total of 50. The older counts are still there, which gives 40 + 4 + 1
  // = 45.
  hear(said(['kick', 4]));
  expect(viewers()).toBe(45);
  // Leaving must take effect through the store alone, without a new report: 45 - 40 = 5.
  patch(store, { veroDestinationIds: ['kick-1'] });
  expect(viewers()).toBe(5);
  // A total of 0 is a real report and must not be taken for a missing one. The peak stays at 50.
  hear(said(['youtube', 41], ['__proto__', 1]), { viewerCount: 0 });
  expect([viewers(), state().sessionAnalytics.peakViewers]).toEqual([0, 50]);
});

test('a long show keeps its whole watch time, up to its end', () => {
  const { hear, store, state } = openChat({ isVero: true });
  // Reports come 3 seconds apart, 100 ms from `hear` and 2900 ms here, and alternate between 100
  // and 120 viewers. That is far more than the history holds, so it is thinned on the way.
  for (let report = 0; report < 4000; report += 1) {
    hear({ viewerCount: 100 + (report % 2) * 20 });
    vi.advanceTimersByTime(2900);
  }
  vi.advanceTimersByTime(3_600_000);
  // The end of the broadcast has to add a closing sample. Without it, the last hour with 120
  // viewers would have no duration.
  patch(store, { isVero: false });
  const samples = state().sessionAnalytics.viewerSamples;
  // Each sample counts until the next one, and the last one adds nothing.
  const watched = samples.reduce(
    (total, { at, count }, index) => total + ((samples[index + 1]?.at ?? at) - at) * count,
    0,
  );
  // In viewer hours: 110 viewers for 12,000 seconds are about 366.7, and the silent hour adds 120.
  expect(watched / 3_600_000).toBeCloseTo((110 * 4000 * 3) / 3600 + 120, 0);
  expect(samples.length).toBeLessThan(1801);
});

test('reactions are counted by the service, or else by Studio', () => {
  const { hear, state } = openChat();
  const heart = (id: number) => ({ id, reaction: '❤️' });
  // Two hearts give 2, the service then says 9, and its later 7 neither lowers that nor lets the
  // third heart add to it. The heart in the next event makes it 10.
  hear({ reactions: [heart(1), heart(2)] }, { reactionCount: 9 }, { reactionCount: 7, reactions: [heart(3)] });
  hear({ chatData: [heart(4), { id: 5, value: 'hi' }] });
  expect([state().reactionCount, state().sessionAnalytics.chatMessagesTotal]).toEqual([10, 1]);
});

test("hidden messages are hidden everywhere until the sender is unblocked; the host's never are", async () => {
  const { hear, actions, begin, texts, forwarded, state } = openChat();
  const said = (id: number, name: string, more = {}) => ({ id, name, value: `${name} ${id}`, ...more });
  hear({
    chatData: [said(1, 'Ann'), said(2, 'Tomas'), said(3, 'Tomas', { isCommentByStreamer: true }), said(4, 'Bo')],
  });
  const [first] = state().chatData;
  if (first) actions.hideMessage(first);
  actions.blockSender('Tomas');
  expect(texts()).toEqual(['Tomas 3', 'Bo 4']);
  await vi.advanceTimersByTimeAsync(1000);
  // A new broadcast empties the list, but hidden messages and blocked senders must stay in force.
  // Of the next three, only `Ann 6` may be shown and forwarded.
  begin();
  hear({ chatData: [said(1, 'Ann'), said(5, 'Tomas'), said(6, 'Ann')] });
  await vi.advanceTimersByTimeAsync(1000);
  expect([texts(), forwarded.at(-1)]).toEqual([['Ann 6'], ['Ann 6']]);
  // Unblocking works for new messages. `Tomas 5`, which came during the block, does not return.
  actions.unblockSender('Tomas');
  hear({ chatData: [said(7, 'Tomas')] });
  expect(texts()).toEqual(['Tomas 7', 'Ann 6']);
});

test("the host's message is shown once, whether its answer or its echo comes first", async () => {
  // Except for `slow`, the echo arrives before the answer. For `lost` the answer is even a
  // failure, yet the echo proves that the message got through.
  const { actions, hear, texts, state } = openChat({}, async ({ comment }) => {
    if (comment.value !== 'slow') hear({ chatData: [comment] });
    if (comment.value === 'lost') return { ok: false, message: 'No answer.' };
    return { ok: true, status: 200, data: null };
  });
  expect(await actions.sendChatMessage(' slow ')).toEqual({ ok: true });
  hear({ chatData: [...state().chatData] });
  await actions.sendChatMessage('fast');
  expect(await actions.sendChatMessage('lost')).toEqual({ ok: true });
  expect(texts()).toEqual(['lost', 'fast', 'slow']);
  expect(state().chatData[0]).toMatchObject({ isCommentByStreamer: true, profileDisplayName: '' });
});

const lost = { ok: false as const, status: 0, message: 'The server did not answer in time.' };

test('a message whose answer was lost counts as sent when its echo arrives, and keeps its id if it is repeated', async () => {
  const ids: string[] = [];
  const { actions, hear, texts } = openChat({}, async ({ comment }) => {
    ids.push(comment.id);
    // The echo comes one second after the answer has failed, so sending must wait a while before
    // it reports the failure.
    if (comment.value === 'heard') setTimeout(() => hear({ chatData: [comment] }), 1000);
    return lost;
  });
  const send = async (text: string) => {
    const sent = actions.sendChatMessage(text);
    await vi.advanceTimersByTimeAsync(5000);
    return sent;
  };
  expect(await send('heard')).toEqual({ ok: true });
  expect([await send('gone'), await send('gone')]).toEqual([false, false].map((ok) => ({ ok, message: lost.message })));
  // Repeating the same text after a failure reuses the id, so that both attempts count as one
  // message. Another text gets a new id.
  expect([texts(), ids[1] === ids[2], ids[0] === ids[1]]).toEqual([['heard'], true, false]);
});

test('a late answer brings no message into the next broadcast', async () => {
  // Replaced as soon as `postComment` is called. The test answers without waiting first, so
  // sending has to reach the host synchronously.
  let answer = (_given: { ok: true; status: number; data: null }) => {};
  const { actions, begin, texts } = openChat({}, () => new Promise((resolve) => (answer = resolve)));
  const sent = actions.sendChatMessage('late');
  begin();
  answer({ ok: true, status: 200, data: null });
  expect([await sent, texts()]).toEqual([{ ok: true }, []]);
});

test.each([
  { name: 'a refusal', text: 'hi', state: {}, message: 'This broadcast has ended.' },
  {
    name: 'no broadcast',
    text: 'hi',
    state: { isVero: false },
    message: 'Nobody is watching yet. Start a broadcast first.',
  },
  { name: 'too much', text: 'a'.repeat(501), state: {}, message: 'Chat messages are limited to 500 characters.' },
  { name: 'nothing', text: '  ', state: {}, message: '' },
])('$name is shown to the writer', async ({ text, state, message }) => {
  // The host would refuse with the same words each time. The other rows expect their own message,
  // which shows that they are stopped before that answer counts.
  const { actions, texts } = openChat(state, async () => ({ ok: false, message: 'This broadcast has ended.' }));
  expect(await actions.sendChatMessage(text)).toEqual({ ok: false, message });
  expect(texts()).toEqual([]);
});

test('a webinar gets each comment once, at most two hundred a second', async () => {
  const { hear, forwarded } = openChat();
  const chatData = Array.from({ length: 450 }, (_, id) => ({ id, value: `${id}` }));
  // The second payload repeats all 450 comments and must add none, and the poll vote is not a
  // comment. This leaves 200, 200 and 50.
  hear({ chatData }, { chatData }, { chatData: [{ id: 'vote', type: 'poll', value: 'yes' }] });
  await vi.advanceTimersByTimeAsync(5000);
  expect(forwarded.map(({ length }) => length)).toEqual([200, 200, 50]);
});

test('the chat comes into every scene, and leaves them all and Vero at once, whatever undo brings back', () => {
  const shown = { enabled: true, visible: true, locked: false };
  const { store, canvas, vero, actions } = openChat({
    sources: { ...createDefaultStudioState(null).sources, chatBox: shown },
  });
  const { createScene, toggleSourceVisibility, setActiveScene, addTextSource, undoCanvas } = canvas.actions;
  const inScenes = () =>
    store.getState().scenes.map(({ id, composition }) => {
      // The open scene is edited at the top level of the store, so its state is read there and not
      // from the scene list.
      const isOpen = id === store.getState().activeScene;
      return isBuiltInShown(isOpen ? store.getState() : composition, 'chatBox');
    });
  for (const name of ['Welcome', 'Questions', 'Goodbye']) createScene(name);
  // The scene created last is open, so this closes the eye in `Goodbye` only.
  toggleSourceVisibility('chatBox');
  setActiveScene(store.getState().scenes[0]?.id ?? '');
  expect(inScenes()).toEqual([true, true, false]);
  addTextSource({ content: 'Tonight' });
  vi.advanceTimersByTime(500);

  actions.showInPicture(false);
  vi.advanceTimersByTime(500);
  expect(inScenes()).toEqual([false, false, false]);
  expect(isBuiltInShown(vero(), 'chatBox')).toBe(false);
  // Takes back the text source. The chat box was in the picture when that text was added, and
  // still must not return with it.
  undoCanvas();
  expect([store.getState().textSources.length, inScenes()]).toEqual([0, [false, false, false]]);

  actions.showInPicture(true);
  // In the last scene the operator has closed its eye.
  expect(inScenes()).toEqual([true, true, false]);
  // Showing the chat again changes the scenes, but does not put it on air by itself.
  expect(isBuiltInShown(vero(), 'chatBox')).toBe(false);
});

test('what is being written stays when its panel closes, and “Reply” puts the name in front of it', async () => {
  let answer = (_: { ok: false; message: string }) => {};
  const { draftFor, actions } = openChat({}, () => new Promise((resolve) => (answer = resolve)));
  const { draft, setText, address, submit } = draftFor('viewers');
  setText('see you at eight');
  address('Ann');
  // Addressing the same person twice must not repeat the name.
  address('Ann');
  const sent = submit(actions.sendChatMessage);
  // Typing is ignored while a message is on its way. After the refusal, the text that was sent is
  // still there to be tried again.
  setText('typed while it is being sent');
  answer({ ok: false, message: 'Comments are closed.' });
  await sent;
  expect(draft.getState()).toEqual({ text: '@Ann see you at eight', reason: 'Comments are closed.', isSending: false });

  // Each name has a draft of its own, and asking for it again gives the same one with its text.
  draftFor('backstage own').setText('she talks too long');
  expect(draftFor('backstage host').draft.getState().text).toBe('');
  expect(draftFor('backstage own').draft.getState().text).toBe('she talks too long');
});
