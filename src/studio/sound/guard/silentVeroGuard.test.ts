/*
 * Runs the guard on a faked clock, with a real store, hearing and notices but made-up levels and
 * sources. `studioOnAir` builds such a studio and returns the actions of an operator. A test
 * starts a show, lets seconds pass with or without speech, and then reads the alarm or the hint
 * from the store. The show has to start before anybody talks, because the guard discards what was
 * said earlier.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import { emptyComposition } from '../../composition';
import type { OnAir } from '../../program';
import { createNotices, patch, type StudioState, tellAgainAtStart } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import type { MasterMix } from '../graph/masterMix';
import type { SoundInput } from '../graph/soundInputs';
import { createHearing } from '../guests/createHearing';
import { createGuestGroupStore } from '../guests/guestGroupStore';
import { createSilentVeroGuard, UNHEARD, unheardMatter } from './silentVeroGuard';

// The guard looks once a second by `setInterval` and measures by `performance.now`, so both have
// to move with the faked clock.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type Source = { isProducing: boolean; isInPreview: boolean };
const studioOnAir = (sources: Record<string, Source> = {}) => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const empty = emptyComposition(store.getState());
  const onAir = createStore({ sceneId: 'talk', composition: empty } as OnAir);
  const notices = createNotices(store);
  const levels: Record<string, number> = {};
  const mix = {
    // The audio clock moves on between two looks, so the guard takes the mixer to be running. What
    // is missed is then due to the sources.
    engine: () => ({ context: { currentTime: performance.now() } }),
    levels: { takePeakActivity: (name: string) => levels[name] ?? 0 },
    heard: createStore(sources),
  };
  tellAgainAtStart(store);
  const groups = createGuestGroupStore({ getItem: () => null, setItem: () => {} } as unknown as Storage);
  groups.move('guest:ada', 'stage');
  createSilentVeroGuard({
    store,
    hearing: createHearing({ store, channels: createChannelBook(store), groups, userId: 'me' }).hearing,
    onAir,
    notices,
    mix: mix as unknown as MasterMix,
    inputs: {
      // A channel that is not in `sources` has no input. Unless it has an error, the guard leaves
      // it out of the alarm.
      get: (name) => {
        const source = sources[name];
        return source && ({ isProducing: () => source.isProducing } as SoundInput);
      },
    },
    addLog: () => {},
  });
  // Replaces the whole record of the channel, so a label or an `isOnAir` set earlier is lost. A
  // gain of 0 is a fader at the bottom.
  const mute = (channel: string, muted: boolean, gain = 75) => {
    const { channels } = store.getState();
    patch(store, { channels: { ...channels, [channel]: { type: 'audio-interface', gain, muted } } });
  };
  const camera = { id: 'c', deviceId: 'c', name: 'Camera', x: 0, y: 0, w: 1, h: 1, visible: true };
  const studio = {
    mute,
    // Goes off first, so that a running broadcast ends and a new one starts. Advancing by 0 ms
    // runs the timers that are due in between.
    goVero: async () => {
      patch(store, { isVero: false });
      await vi.advanceTimersByTimeAsync(0);
      patch(store, { isVero: true });
      await vi.advanceTimersByTimeAsync(0);
    },
    /** A guest is on air. The Mic is off the broadcast, so only the guest hears it. */
    talkToGuest: () => {
      const guest = { id: 'ada', sourceType: 'mobile-device', contributionId: 'ada', admissionStatus: 'approved' };
      const voice = { gain: 75, muted: false };
      patch(store, {
        relays: [guest as StudioState['relays'][number]],
        channels: { Mic: { ...voice, isOnAir: false }, 'guest:ada': { ...voice, type: 'guest' } },
      });
    },
    /** A guest's sound stops during this show. */
    loseGuest: async (show: 'isVero' | 'isRecordingLocal', online: boolean) => {
      const voice = { type: 'guest', label: 'Ada', gain: 75, muted: false };
      const { networkHealth } = store.getState();
      patch(store, { [show]: true, channels: { 'guest:ada': voice }, networkHealth: { ...networkHealth, online } });
      await vi.advanceTimersByTimeAsync(10_000);
    },
    take: (shows: 'a picture' | 'a camera') => {
      const cameraSources = shows === 'a camera' ? [camera] : [];
      // The guard notices a TAKE by a changed `sceneId`, so each one adds a sign: “talk”, “talk+”,
      // “talk++”.
      onAir.update((now) => ({ ...now, sceneId: `${now.sceneId}+`, composition: { ...empty, cameraSources } }));
    },
    warning: () => store.getState().silentVeroWarning?.source,
    hint: () => store.getState().speakingWhileMutedHint?.channel,
    close: () => {
      const voice = store.getState().speakingWhileMutedHint;
      if (voice) notices.closeMatters(UNHEARD, [unheardMatter(voice)]);
    },
    /** Somebody talks into each of these microphones. */
    talk: async (seconds: number, ...channels: string[]) => {
      // 0.1 is well above the 0.018 from which a level counts as speech. Called without channels,
      // this only lets quiet time pass.
      for (const name of channels) levels[name] = 0.1;
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      for (const name of channels) levels[name] = 0;
    },
  };
  mute('Mic', true);
  return studio;
};
type Studio = ReturnType<typeof studioOnAir>;

test('the hint about a muted microphone can still be read and answered eight seconds after the last word', async () => {
  const { goVero, talk, mute, hint } = studioOnAir();
  await goVero();
  await talk(1, 'Mic');
  await talk(3);
  expect(hint()).toBeUndefined();
  // Looks come at seconds 5 to 8. Speech is first measured at 5, has lasted one second at 6, too
  // short for the 1.2 needed, and brings the hint at 7. The last word counts at 8.
  await talk(4, 'Mic');
  await talk(7);
  expect(hint()).toBe('Mic');
  // At second 16, eight seconds after the last word, the hint goes and rests until 26. The next
  // talk starts at 19 and outlasts that rest.
  await talk(3);
  expect(hint()).toBeUndefined();
  await talk(15, 'Mic');
  expect(hint()).toBe('Mic');
  mute('Mic', false);
  // No time has passed since the unmute: the answer clears the hint at once, not at the next look.
  expect(hint()).toBeUndefined();
});

// A TAKE brings the hint back only if people are shown and nobody is heard, so an open Guitar
// prevents it. Unmuting ends the closed matter, and the mute after it is a new one.
test.each<[string, (studio: Studio) => unknown, string | undefined]>([
  ['by itself', () => {}, undefined],
  ['after a TAKE to a picture', ({ take }) => take('a picture'), undefined],
  [
    'after a TAKE to a camera, while another voice is heard',
    ({ mute, take }) => {
      mute('Guitar', false);
      take('a camera');
    },
    undefined,
  ],
  ['after a TAKE to a camera, in silence', ({ take }) => take('a camera'), 'Mic'],
  [
    'after a new mute',
    ({ mute }) => {
      mute('Mic', false);
      mute('Mic', true);
    },
    'Mic',
  ],
  ['with the next broadcast', ({ goVero }) => goVero(), 'Mic'],
])('a closed hint comes back %s: %s', async (_when, happens, expected) => {
  const studio = studioOnAir();
  await studio.goVero();
  await studio.talk(5, 'Mic');
  studio.close();
  // Thirty seconds outlast the ten of a rest, so it is the closing that keeps the hint away.
  await studio.talk(30, 'Mic');
  expect(studio.hint()).toBeUndefined();
  await happens(studio);
  await studio.talk(5, 'Mic');
  expect(studio.hint()).toBe(expected);
});

test('who talks to a guest in the break, and is still off the broadcast when a camera is on air again, is told', async () => {
  const { goVero, talkToGuest, take, talk, mute, hint } = studioOnAir();
  await goVero();
  talkToGuest();
  take('a picture');
  await talk(10, 'Mic');
  expect(hint()).toBeUndefined();
  take('a camera');
  // With a camera on air and no microphone of the room heard, being off the broadcast no longer
  // passes as meant for the guest. Three looks are needed to reach 1.2 seconds of speech.
  await talk(3, 'Mic');
  expect(hint()).toBe('Mic');
  // The operator sits behind the camera, and others speak in front of it.
  mute('Desk', false);
  // The open Desk makes the Mic's routing count as meant again. Its speech is no longer measured,
  // and the hint goes eight seconds after the last word that was.
  await talk(10, 'Mic');
  expect(hint()).toBeUndefined();
});

test('a desk that was faded out last week is told of, unless somebody else is heard', async () => {
  const studio = studioOnAir();
  studio.mute('Desk', false, 0);
  await studio.goVero();
  await studio.talk(4, 'Desk');
  expect(studio.hint()).toBe('Desk');
  studio.mute('Desk', false);
  // This one look makes the guard forget the hint while the Desk is up. Without it, the fader
  // going down again would find the old hint still within its eight seconds.
  await studio.talk(1);
  studio.mute('Desk', false, 0);
  studio.mute('Guitar', false);
  // Both are equally loud, and an unheard microphone other than the Mic has to be louder than what
  // is heard.
  await studio.talk(4, 'Desk', 'Guitar');
  expect(studio.hint()).toBeUndefined();
});

test.each([
  { where: 'is on Vero', isInPreview: false, warning: 'Film' },
  { where: 'waits on Preview', isInPreview: true, warning: undefined },
])("a guest's film that has stopped and $where: the alarm names $warning", async ({ isInPreview, warning }) => {
  const studio = studioOnAir({ Film: { isProducing: false, isInPreview } });
  // `mute` sets no label, so the alarm names the channel itself.
  studio.mute('Film', false);
  await studio.goVero();
  await studio.talk(10);
  expect(studio.warning()).toBe(warning);
});

// Without a network, a broadcast reaches nobody, so a guest's silence is not reported. A recording
// goes on and does miss them.
test.each([
  ['a broadcast', 'isVero', true, 'Ada'],
  ['a broadcast without a network', 'isVero', false, undefined],
  ['a recording without a network', 'isRecordingLocal', false, 'Ada'],
] as const)(
  'a guest is no longer heard in %s (%s, online: %s): the alarm names %s',
  async (_where, show, online, warning) => {
    const studio = studioOnAir({ 'guest:ada': { isProducing: false, isInPreview: false } });
    await studio.loseGuest(show, online);
    expect(studio.warning()).toBe(warning);
  },
);
