/*
 * Runs followMissed on a fake clock and checks which notices the operator has open. openStudio
 * joins a real store, channel book, group store and hearing to a faked mix and faked inputs, and
 * returns actions that change them. Actions that let time pass are async and have to be awaited
 * before told() is read. Most tests go on air first, let somebody talk or lose a guest, and then
 * compare the open matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import { emptyComposition, type ScreenSource } from '../../composition';
import type { GuestRecord } from '../../remote';
import { closedOf, createNotices, patch, type StudioState, tellAgainAtStart } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import type { MasterMix } from '../graph/masterMix';
import type { HeardChannels } from '../graph/routes';
import type { SoundInput } from '../graph/soundInputs';
import { createHearing } from '../guests/createHearing';
import { createGuestGroupStore } from '../guests/guestGroupStore';
import { reconcileGuestAudioChannels } from '../guests/relayChannels';
import { followMissed, MISSED } from './followMissed';
import { isTold } from './missed';
import { missedWords } from './missedWords';

// The clock has to be fake before openStudio runs, so that what it schedules waits for the test to
// move time on.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const open = { gain: 75, muted: false };

/** A Studio with a muted Mic, and a camera on Preview. */
const openStudio = () => {
  // Mic is muted while Lavalier is open, so another voice can be heard from the start. Cases that
  // need silence mute Lavalier themselves.
  const channels = { Mic: { ...open, muted: true }, Lavalier: { ...open, type: 'audio-interface' }, Master: open };
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), channels });
  const empty = emptyComposition(store.getState());
  const onAir = createStore({ composition: empty });
  const notices = createNotices(store);
  const levels: Record<string, number> = {};
  const heard = createStore<HeardChannels>(
    Object.fromEntries(
      ['Mic', 'Lavalier', 'guest:ada'].map((name) => [name, { sends: [], isHeldBack: false, isInPreview: false }]),
    ),
  );
  const book = createChannelBook(store);
  // Nothing is read from or written to a real storage, so no groups carry over from one test to
  // the next.
  const groups = createGuestGroupStore({ getItem: () => null, setItem: () => {} } as unknown as Storage);
  groups.move('guest:ada', 'stage');
  // Names in this set have an input that no longer produces. loseGuest adds the guest and
  // findGuest takes them out again.
  const silent = new Set<string>();
  // Below every limit, so the length of silence gives no alarm unless a test sets a number here.
  const microphone = { silentMs: Number.NEGATIVE_INFINITY };
  const lines: string[] = [];
  tellAgainAtStart(store);
  const { attend } = followMissed({
    store,
    onAir,
    hearing: createHearing({ store, channels: book, groups, userId: 'me' }).expected,
    groups,
    notices,
    mix: {
      // The cast hides that this mix is incomplete. Code that starts to read another member of it
      // gets undefined here, so the member has to be added.
      engine: () => ({ context: { currentTime: performance.now() } }),
      levels: { takePeakActivity: (name: string) => levels[name] ?? 0, silentMs: () => microphone.silentMs },
      heard,
    } as unknown as MasterMix,
    inputs: { get: (name) => ({ isProducing: () => !silent.has(name) }) as SoundInput },
    addLog: (line) => lines.push(line),
  });
  const camera = { id: 'c', deviceId: 'c', name: 'Camera', x: 0, y: 0, w: 1, h: 1, visible: true };
  return {
    lines,
    attend,
    microphone,
    update: book.update,
    solo: book.setSolo,
    // Goes off air first, so that a second call is a new broadcast and not a patch that changes
    // nothing. The wait of 0 ms lets pending work see the end before the next start.
    goVero: async () => {
      patch(store, { isVero: false });
      await vi.advanceTimersByTimeAsync(0);
      patch(store, { isVero: true });
      await vi.advanceTimersByTimeAsync(0);
    },
    record: () => patch(store, { isRecordingLocal: true }),
    // Both values change in one patch, so there is no state in between with neither the old show
    // nor the joined one.
    joinShow: () => {
      const contributorSession = { ...store.getState().contributorSession, phase: 'vero' as const };
      patch(store, { isVero: false, contributorSession });
    },
    /** A guest's sound stops during this show. */
    loseGuest: async (show: 'isVero' | 'isRecordingLocal', online: boolean) => {
      const networkHealth = { ...store.getState().networkHealth, online };
      patch(store, {
        [show]: true,
        networkHealth,
        channels: { 'guest:ada': { ...open, type: 'guest', label: 'Ada' } },
      });
      // No time has passed since the patch above, so the guest is silent from the first moment of
      // the show that the clock reaches.
      silent.add('guest:ada');
      await vi.advanceTimersByTimeAsync(10_000);
    },
    /** As when the service no longer hears from a guest: their picture keeps its place, and their channel goes. */
    dropGuest: async ({ isMuted = false, part = {} }: { isMuted?: boolean; part?: Partial<GuestRecord> } = {}) => {
      // The line fails in three steps with 3 seconds after each: the guest is heard, then still
      // listed but not heard, then gone from the relays and kept as absent.
      const ada: GuestRecord = {
        id: 'production:ada',
        contributionId: 'ada',
        sourceType: 'mobile-device',
        audioChannelName: 'guest:ada',
        name: 'Ada',
        status: 'receiving',
        stage: 'program',
        isHeard: true,
        ...part,
      };
      const mixed = reconcileGuestAudioChannels([ada], store.getState());
      const networkHealth = { ...store.getState().networkHealth, online: true };
      patch(store, { isVero: true, networkHealth, relays: [ada], ...mixed });
      // The mute has to follow the patch, because the guest's channel comes from the reconciled
      // state.
      book.update('guest:ada', { muted: isMuted });
      await vi.advanceTimersByTimeAsync(3000);
      patch(store, { relays: [{ ...ada, isHeard: false }] });
      await vi.advanceTimersByTimeAsync(3000);
      const away = { ...ada, isHeard: false, status: 'offline', departed: true };
      // The guest's shared screen is absent as well, under its own id and channel name. The tests
      // expect one notice for the person and none for the screen.
      const screen = { id: 'production:ada:share', slotId: 'share:ada', audioChannelName: 'guest:ada:share' };
      const absentGuests = [away, { ...away, ...screen, contributionId: '' }];
      // With no relays left, reconciling takes the guest's channel away. From here on only
      // absentGuests still tells of them.
      patch(store, { relays: [], absentGuests, ...reconcileGuestAudioChannels([], store.getState()) });
      await vi.advanceTimersByTimeAsync(3000);
    },
    giveUpPlace: async () => {
      patch(store, { absentGuests: [] });
      await vi.advanceTimersByTimeAsync(1000);
    },
    // The lists of guests and channels are empty on purpose: the name in the words has to come
    // from the matter itself or from the Studio state.
    words: () => store.getState().missed.map((one) => missedWords(one, { guests: [], channels: {} }, store.getState())),
    findGuest: async () => {
      silent.delete('guest:ada');
      await vi.advanceTimersByTimeAsync(2000);
    },
    // A picture leaves both lists empty. The same object serves as camera and as screen, so only
    // the list it is in tells them apart.
    take: (shows: 'a picture' | 'a camera' | 'a screen') => {
      const cameraSources = shows === 'a camera' ? [camera] : [];
      const screenShares = shows === 'a screen' ? [camera as unknown as ScreenSource] : [];
      onAir.update(() => ({ composition: { ...empty, cameraSources, screenShares } }));
    },
    /** The scene stays on Vero, and its camera is visible again. */
    openEye: () => onAir.update((now) => ({ ...now, composition: { ...empty, cameraSources: [camera] } })),
    /** The notices that are open. */
    told: () => {
      // A matter counts as open when it is in the missed list, isTold accepts it and the operator
      // has not closed it.
      const closed = closedOf(store.getState().closedMatters, MISSED);
      return store.getState().missed.flatMap((one) => (isTold(one) && !closed.includes(one.matter) ? one.matter : []));
    },
    // Closes all that is missed at this moment, including matters that isTold does not accept.
    close: () =>
      notices.closeMatters(
        MISSED,
        store.getState().missed.map(({ matter }) => matter),
      ),
    /** Somebody talks into this microphone. Without one, it is quiet. */
    talk: async (seconds: number, name = '') => {
      levels[name] = 0.1;
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      // No time passes after the level drops, so a check right after talk sees the state at the
      // last word.
      levels[name] = 0;
    },
  };
};
type Studio = ReturnType<typeof openStudio>;

// One second of speech is too little and four are enough. Seven quiet seconds later the notice is
// still there, after ten it is gone. It went by itself and was not closed, so further speech
// brings it back.
test('a notice can still be read and answered eight seconds after the last word', async () => {
  const { goVero, talk, update, told, lines } = openStudio();
  await goVero();
  await talk(1, 'Mic');
  await talk(3);
  expect(told()).toEqual([]);
  await talk(4, 'Mic');
  await talk(7);
  expect(told()).toEqual(['muted Mic']);
  await talk(3);
  expect(told()).toEqual([]);
  await talk(4, 'Mic');
  expect(told()).toEqual(['muted Mic']);
  update('Mic', { muted: false });
  expect(told()).toEqual([]);
  // The line may be logged more than once, so the set compares only the wording. It also proves
  // that nothing else was logged.
  expect(new Set(lines)).toEqual(new Set(["[audio:guard] You're muted (advisory - no recovery)"]));
});

test('a notice stays while the operator reads it, and goes when its key has changed', async () => {
  const { goVero, talk, update, told, attend } = openStudio();
  await goVero();
  await talk(4, 'Mic');
  // As long as leave has not been called, the notice outlasts a full minute of quiet, where it
  // would otherwise go within ten seconds.
  const leave = attend('muted Mic');
  await talk(60);
  expect(told()).toEqual(['muted Mic']);
  // Attention does not hold a notice whose cause is gone: it disappears at once, although leave
  // comes only later.
  update('Mic', { muted: false });
  expect(told()).toEqual([]);
  update('Mic', { muted: true });
  await talk(2);
  expect(told()).toEqual([]);
  await talk(4, 'Mic');
  leave();
  await talk(10);
  expect(told()).toEqual([]);
});

// The last value says whether the closed notice is expected again. In each case the Mic ends up
// muted, so only what happened in between makes the difference.
test.each<[string, (studio: Studio) => unknown, boolean]>([
  ['by itself', () => {}, false],
  ['after a TAKE to a picture', ({ take }) => take('a picture'), false],
  ['after a TAKE to a camera, while another voice is heard', ({ take }) => take('a camera'), false],
  [
    'after a TAKE to a camera, in silence',
    ({ update, take }) => {
      update('Lavalier', { muted: true });
      take('a camera');
    },
    true,
  ],
  [
    'after a TAKE from one camera to another, in a closed session',
    async ({ update, take, close, talk }) => {
      // The first take brings a camera on air, the second replaces it with a camera again. That is
      // no new reason to tell, unlike the change from a screen below.
      update('Lavalier', { muted: true });
      take('a camera');
      await talk(5, 'Mic');
      close();
      take('a camera');
    },
    false,
  ],
  [
    'after a TAKE from a screen to a camera, in silence',
    async ({ update, take, close, talk }) => {
      update('Lavalier', { muted: true });
      take('a screen');
      await talk(5, 'Mic');
      close();
      take('a camera');
    },
    true,
  ],
  [
    'when the eye of the camera is opened, in silence',
    ({ update, openEye }) => {
      update('Lavalier', { muted: true });
      openEye();
    },
    true,
  ],
  [
    'after a new mute',
    ({ update }) => {
      update('Mic', { muted: false });
      update('Mic', { muted: true });
    },
    true,
  ],
  [
    'after a solo and "Mute Vero", which only lie over the key',
    ({ solo, update }) => {
      // Master is muted and opened again, then Lavalier is soloed and released. The Mic's own key
      // is never touched, so its mute is still the one that was closed.
      for (const muted of [true, false]) update('Master', { muted });
      for (const name of ['Lavalier', undefined]) solo(name);
    },
    false,
  ],
  ['with the next broadcast', ({ goVero }) => goVero(), true],
  ['with a recording beside the broadcast, such as one for each guest', ({ record }) => record(), false],
])('a closed notice comes back %s: %s', async (_when, happens, comesBack) => {
  const studio = openStudio();
  await studio.goVero();
  await studio.talk(5, 'Mic');
  studio.close();
  // Half a minute of speech shows first that closing holds, so a notice seen later must come from
  // the step under test.
  await studio.talk(30, 'Mic');
  expect(studio.told()).toEqual([]);
  await happens(studio);
  await studio.talk(5, 'Mic');
  expect(studio.told()).toEqual(comesBack ? ['muted Mic'] : []);
});

test('a closed notice comes back in another show that Studio joins, but not with a recording beside it', async () => {
  const studio = openStudio();
  await studio.goVero();
  const told = [];
  // The steps run in one Studio and build on each other. Each round closes its notice, so the next
  // one shows the effect of its own step alone. The first step does nothing and gives the ordinary
  // notice.
  for (const happens of [() => {}, studio.joinShow, studio.record]) {
    happens();
    await studio.talk(5, 'Mic');
    told.push(studio.told());
    studio.close();
  }
  expect(told).toEqual([['muted Mic'], ['muted Mic'], []]);
});

// Without a network only the broadcast stays quiet about the guest. A recording is made on this
// computer, so its lost sound is told all the same.
test.each([
  ['a broadcast', 'isVero', true, ['stopped Master']],
  ['a broadcast without a network', 'isVero', false, []],
  ['a recording without a network', 'isRecordingLocal', false, ['stopped Master']],
] as const)('a guest is no longer heard in %s (%s, online: %s): %j', async (_where, show, online, told) => {
  const studio = openStudio();
  await studio.loseGuest(show, online);
  expect(studio.told()).toEqual(told);
});

test('a guest on air whose line has failed is missed for as long as they keep their place', async () => {
  const studio = openStudio();
  await studio.dropGuest();
  expect([studio.told(), studio.words()]).toEqual([
    ['stopped guest:ada'],
    [
      {
        title: '“Ada” is not reaching the live broadcast',
        text: expect.stringMatching(
          / Ada's connection is lost\. If it does not come back by itself, ask them to join again\.$/,
        ),
      },
    ],
  ]);
  // Once the place is given up, the notice goes without a line about restored sound, because the
  // guest has not come back.
  await studio.giveUpPlace();
  expect([studio.told(), studio.lines.filter((line) => line.includes('restored'))]).toEqual([[], []]);
});

/**
 * The two attendee cases share this and differ only in webinarMicOpen, so that value alone decides
 * whether they are missed.
 */
const attendee = { webinarRole: 'attendee', hasMicSlot: true };

test.each([
  ['a muted guest', false, { isMuted: true }],
  ['an attendee who has spoken and closed their microphone', false, { part: { ...attendee, webinarMicOpen: false } }],
  ['an attendee who speaks', true, { part: { ...attendee, webinarMicOpen: true } }],
])('when the line of %s fails, they are missed: %s', async (_who, isMissed, guest) => {
  const studio = openStudio();
  await studio.dropGuest(guest);
  expect(studio.told()).toEqual(isMissed ? ['stopped guest:ada'] : []);
});

test.each([
  ['open', 20_000, ['stopped Mic']],
  ['open, and has just been switched on,', 2000, []],
  ['muted', 20_000, []],
])('a Mic that is %s and has given nothing for %d ms', async (which, silentMs, told) => {
  const studio = openStudio();
  // The Mic starts muted in openStudio, so the first two cases have to open it here.
  studio.update('Mic', { muted: which === 'muted' });
  // This number stands still while the clock runs: after ten quiet seconds the second case still
  // reports 2000 ms, not 12,000.
  studio.microphone.silentMs = silentMs;
  await studio.goVero();
  await studio.talk(10);
  expect(studio.told()).toEqual(told);
});

test('a closed alarm stays closed while other keys change, and comes back when the sound fails again', async () => {
  const { loseGuest, close, told, findGuest, update } = openStudio();
  await loseGuest('isVero', true);
  close();
  // A new label changes the channel but not its sound, so the closed alarm must not take it for a
  // new failure.
  update('guest:ada', { label: 'Ada L.' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told()).toEqual([]);
  // The sound has to be back for a while before it fails again. Without this step it would still
  // be the same failure, which is closed.
  await findGuest();
  await loseGuest('isVero', true);
  expect(told()).toEqual(['stopped Master']);
});
