/*
 * Pins down the transport rules as plain functions: a state, a command and a clip go in, and the
 * next state comes out with any jump or hiding. No element plays here, so a case is just data. The
 * later tests cover the choice of clips a command reaches, the clock text, and the occasions at
 * which Auto Play takes effect.
 */
import { expect, test } from 'vitest';
import { type MediaPlaybackSettings, normalizeMediaPlaybackSettings } from '../../composition';
import {
  formatMediaClock,
  isAutoPlayDue,
  type MediaCommand,
  mediaCommandTargets,
  mediaPlaybackRange,
  type Occasion,
  reduceMediaPlayback,
} from './playback';

/**
 * Settings pass through the normaliser, so a case names just what matters to it. A duration of 0
 * stands for a length that is not known.
 */
const clip = (settings: Partial<MediaPlaybackSettings> = {}, durationSec = 60) => ({
  durationSec,
  settings: normalizeMediaPlaybackSettings(settings),
});
const at = (positionSec: number, playing = false) => ({ playing, positionSec });
const trimmed = { startSec: 10, endSec: 20 };

/**
 * Cases without `media` use the clip trimmed to 10–20 s. Play at 19.96 starts again because the
 * out point has a tolerance of 0.05 s, so 19.95 already counts as the end. With a length of 0 and
 * no out point, the range ends at 0, and the end falls back to the position reached, 33.
 */
const cases: {
  name: string;
  media?: ReturnType<typeof clip>;
  from: ReturnType<typeof at>;
  command: MediaCommand;
  gives: object;
}[] = [
  { name: 'play resumes', from: at(12), command: { type: 'play' }, gives: { state: at(12, true) } },
  {
    name: 'play at the out point starts again from the in point',
    from: at(19.96),
    command: { type: 'play' },
    gives: { state: at(10, true), seekTo: 10 },
  },
  {
    name: 'a part that was trimmed off is not played',
    from: at(3),
    command: { type: 'play' },
    gives: { state: at(10, true), seekTo: 10 },
  },
  { name: 'pause stays', from: at(12, true), command: { type: 'pause' }, gives: { state: at(12) } },
  { name: 'stop rewinds', from: at(12, true), command: { type: 'stop' }, gives: { state: at(10), seekTo: 10 } },
  {
    name: 'restart plays from the in point',
    from: at(12),
    command: { type: 'restart' },
    gives: { state: at(10, true), seekTo: 10 },
  },
  {
    name: 'seek neither starts nor stops, and stays in the trim',
    from: at(12, true),
    command: { type: 'seek', positionSec: 70 },
    gives: { state: at(20, true), seekTo: 20 },
  },
  {
    name: 'the end holds the last frame',
    from: at(20, true),
    command: { type: 'ended' },
    gives: { state: at(20), seekTo: 20 },
  },
  {
    name: 'the end hides the clip',
    media: clip({ ...trimmed, onEnd: 'hide' }),
    from: at(20, true),
    command: { type: 'ended' },
    gives: { state: at(20), seekTo: 20, hide: true },
  },
  {
    name: 'the end rewinds',
    media: clip({ ...trimmed, onEnd: 'rewind' }),
    from: at(20, true),
    command: { type: 'ended' },
    gives: { state: at(10), seekTo: 10 },
  },
  {
    name: 'a loop continues from the in point, whatever the end is set to do',
    media: clip({ ...trimmed, loop: true, onEnd: 'hide' }),
    from: at(20, true),
    command: { type: 'ended' },
    gives: { state: at(10, true), seekTo: 10 },
  },
  {
    name: 'the end of a file of unknown length is where it ended',
    media: clip({}, 0),
    from: at(33, true),
    command: { type: 'ended' },
    gives: { state: at(33), seekTo: 33 },
  },
  {
    name: 'without an out point the file plays to its end',
    media: clip(),
    from: at(59, true),
    command: { type: 'ended' },
    gives: { state: at(60), seekTo: 60 },
  },
];

// The whole result is compared, so a case without `seekTo` or `hide` also fails if one of them
// turns up. A needless `seekTo` on resuming would be caught this way.
test.each(cases)('$name', ({ media = clip(trimmed), from, command, gives }) => {
  expect(reduceMediaPlayback(from, command, media)).toEqual(gives);
});

test('an in point behind the end of another file leaves a piece to play', () => {
  expect(mediaPlaybackRange(clip({ startSec: 70 }).settings, 60)).toEqual({ startSec: 59.9, endSec: 60 });
});

test('Play and Stop control every clip that is not switched off, and always the one that is shown', () => {
  const clips = [{ id: 'a' }, { id: 'b', enabled: false }, { id: 'c', enabled: true }];
  expect(mediaCommandTargets(clips, 'a', false)).toEqual(['a']);
  // The shown clip is added after the enabled ones, which is why "b" comes last although it is
  // switched off. A set removes the repeat when the shown clip is already among them.
  expect(mediaCommandTargets(clips, 'b', true)).toEqual(['a', 'c', 'b']);
  expect(mediaCommandTargets(clips, '', false)).toEqual([]);
});

// Fractions are dropped, not rounded: 65.9 gives 1:05.
test.each([
  [0, '0:00'],
  [65.9, '1:05'],
  [3725, '1:02:05'],
  [Number.NaN, '0:00'],
])('%s seconds are shown as %s', (seconds, shown) => {
  expect(formatMediaClock(seconds)).toBe(shown);
});

/**
 * One clip for each distinction the rules make: video or audio, and looping or not.
 */
const KINDS = {
  film: { kind: 'video', settings: clip().settings },
  loop: { kind: 'audio', settings: clip({ loop: true }).settings },
  sound: { kind: 'audio', settings: clip().settings },
} as const;
type Kinds = (keyof typeof KINDS)[];
const ALL: Kinds = ['film', 'loop', 'sound'];

// The second string serves the title alone. The third entry holds just what differs from a clip
// that stands, unheard and not ended, and that somebody has already started or stopped.
test.each<[Occasion, string, Partial<Parameters<typeof isAutoPlayDue>[1] & { playing: boolean }>, Kinds]>([
  ['arrival', 'stands', {}, ALL],
  ['arrival', 'plays on Preview', { playing: true }, ALL],
  ['arrival', 'is still heard', { playing: true, isHeard: true }, []],
  ['arrival', 'was heard, and stands', { isHeard: true }, ALL],
  ['scene', 'plays', { playing: true, isHeard: true }, []],
  ['scene', 'was paused', {}, []],
  ['scene', 'has ended', { hasEnded: true }, ['film']],
  ['show', 'plays', { playing: true, isHeard: true }, []],
  ['show', 'stands', { hasEnded: true }, ['film', 'loop']],
  ['recording', 'was never started', { isUntouched: true }, ['loop']],
  ['recording', 'was paused', {}, []],
])(
  'at "%s", a clip that %s gets its Auto Play if it is one of these',
  (occasion, _how, { playing = false, ...how }, due) => {
    const state = { isHeard: false, hasEnded: false, isUntouched: false, ...how };
    // Filtering keeps the order of `ALL`, so the expected names must be listed in that order too.
    const begins = ALL.filter((name) => {
      const { kind, settings } = KINDS[name];
      return isAutoPlayDue(occasion, { kind, ...state }, { playing }, settings);
    });
    expect(begins).toEqual(due);
  },
);
