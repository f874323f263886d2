/*
 * Checks in four tables how a clip's use is derived, how the eye steps it through its modes,
 * whether a film that ends comes back with its scene, and where a player should wait for its next
 * start. `clipWith` builds a production around one clip id and returns what `listClipUses` makes
 * of it. The tables in the middle chain changes of a source, such as a show followed by
 * `hiddenAtEnd`, while the last passes a standing and a position to `cueOf`. The changes return
 * new records, so rows can share fixtures such as `opener`.
 */
import { expect, test } from 'vitest';
import { type MediaPlaybackSettings, type MediaSource, normalizeMediaPlaybackSettings } from '../../composition';
import type { OnAir } from '../../program';
import {
  type ClipUse,
  hiddenAtEnd,
  listClipUses,
  mediaVisibilityMode,
  shownByPlay,
  withNextMode,
  withSoundOnly,
} from './clipUses';
import { cueOf } from './cues';

const clip = (more: Partial<MediaSource> = {}): MediaSource => ({
  id: 'clip',
  name: 'Clip',
  kind: 'video',
  visible: true,
  enabled: true,
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  ...more,
});
const settings = (more: Partial<MediaPlaybackSettings>) => normalizeMediaPlaybackSettings(more);

type Canvases = { edited?: MediaSource; taken?: MediaSource; leaving?: MediaSource; near?: MediaSource } & {
  isKept?: boolean;
};

/**
 * Puts the clip on the canvases that are named and leaves the others empty. With nothing given,
 * `listClipUses` finds no id, and the first entry is undefined.
 */
const clipWith = ({ edited, taken, leaving, near, isKept }: Canvases): ClipUse | undefined => {
  const canvas = (source?: MediaSource) => ({ mediaSources: source ? [source] : [] });
  const onAir = {
    composition: canvas(taken),
    outgoing: leaving ? [canvas(leaving)] : [],
  } as unknown as OnAir;
  // Present in every case, to show which record wins: the clip on Preview, then this one, then
  // that on Vero. A kept clip is on no canvas here, so without this entry it would drop out of the
  // list.
  const lastKnown = new Map([['clip', clip({ name: 'As it was edited last' })]]);
  const keptIds = new Set(isKept ? ['clip'] : []);
  return listClipUses({ edited: canvas(edited), onAir, withinReach: [canvas(near)], keptIds, lastKnown })[0];
};

const hidden = { visible: false };
/**
 * With `muteWhenHidden: false` a clip is let through although it is not active. `hidden` alone has
 * no settings, so its audience falls to nobody.
 */
const heardHidden = { ...hidden, settings: settings({ muteWhenHidden: false }) };

/**
 * `use` names just the fields that matter to a case, and `toMatchObject` ignores the rest.
 * Undefined means that the clip must not be listed at all.
 */
const cases: { name: string; given: Canvases; use: Partial<ClipUse> | undefined }[] = [
  {
    name: 'only on Preview: the operator hears it',
    given: { edited: clip() },
    use: { audience: 'operator', isNext: true, isOnAir: false, isHeld: false, isSeen: true },
  },
  {
    name: 'in a scene that one press puts on air: it is ready, and nobody hears it',
    given: { near: clip() },
    use: { audience: 'nobody', isActiveHere: false, isNext: true, isSeen: true },
  },
  {
    name: 'on Vero, and removed from Preview: it continues with its latest settings',
    given: { taken: clip() },
    use: { audience: 'everybody', isNext: false, isOnAir: true, source: clip({ name: 'As it was edited last' }) },
  },
  {
    name: 'replaced by a TAKE: it plays until its picture is gone, and the mixer fades it out',
    given: { leaving: clip() },
    use: { audience: 'nobody', isOnAir: false, isHeld: true },
  },
  {
    name: 'kept from Vero: still heard, not seen',
    given: { isKept: true },
    use: { audience: 'everybody', isHeld: false, isSeen: false },
  },
  { name: 'hidden: silent', given: { edited: clip(hidden) }, use: { audience: 'nobody', isSeen: false } },
  { name: 'hidden, and not muted then', given: { edited: clip(heardHidden) }, use: { audience: 'operator' } },
  {
    name: 'heard, but hidden from the canvas: nothing is decoded',
    given: { edited: clip({ stageHidden: true }) },
    use: { audience: 'operator', isSeen: false },
  },
  { name: 'in no scene that is open', given: {}, use: undefined },
];

test.each(cases)('$name', ({ given, use }) => {
  if (use) expect(clipWith(given)).toMatchObject(use);
  else expect(clipWith(given)).toBeUndefined();
});

// `modes` holds the result after one, two and three presses. In the last row the first press shows
// the film as "playing", because `isSoundOnly` sets `stageHidden`. The second switches it off and
// clears `isSoundOnly`, so the third ends at "on".
test.each<[what: string, source: MediaSource, isPlaying: boolean, modes: string[]]>([
  ['a film that plays', clip(), true, ['playing', 'off', 'on']],
  ['a film that stands, which has no sound to keep', clip(), false, ['off', 'on', 'off']],
  ['a sound', clip({ kind: 'audio' }), false, ['playing', 'off', 'on']],
  ['a film that was switched off', clip({ enabled: false }), true, ['on', 'playing', 'off']],
  ['a film that is off, and set to "Sound only"', withSoundOnly(clip(hidden), true), true, ['playing', 'off', 'on']],
])('presses of the eye: %s', (_what, source, isPlaying, modes) => {
  const press = (one: MediaSource) => withNextMode(one, isPlaying, false);
  const [first, second, third] = [press(source), press(press(source)), press(press(press(source)))];
  expect([first, second, third].map(mediaVisibilityMode)).toEqual(modes);
});

const byPlay = shownByPlay;
const byEye = (film: MediaSource) => withNextMode(film, false, false);
const byEyeOnAir = (film: MediaSource) => withNextMode(film, false, true);
const off = clip({ visible: false });
/**
 * Has no `playsOnce`, so its end sets `isOver`. That flag tells Play that the film belongs to its
 * scene and must not become a replay.
 */
const opener = hiddenAtEnd(clip());
/**
 * Its end leaves `isOver` false but keeps `playsOnce`, from which Play and the eye can still tell
 * that it is a replay.
 */
const replay = hiddenAtEnd(clip({ playsOnce: true }));
test.each<[what: string, film: MediaSource, show: (film: MediaSource) => MediaSource, after: string]>([
  ['was off, and is shown by Play', off, byPlay, 'stays hidden'],
  ['was off, and is shown by its eye', off, byEyeOnAir, 'comes back'],
  ['had come with its scene, and is shown by Play', opener, byPlay, 'comes back'],
  ['had come with its scene, and is shown by its eye', opener, byEyeOnAir, 'comes back'],
  ['is a replay, and is shown by Play', replay, byPlay, 'stays hidden'],
  ['is a replay, and is shown by its eye during a show', replay, byEyeOnAir, 'stays hidden'],
  ['is a replay, and is shown by its eye before a show', replay, byEye, 'comes back'],
  ['is played by hand', clip({ settings: settings({ autoPlay: 'off' }) }), (film) => film, 'stays hidden'],
])('a film that %s', (_what, film, show, after) => {
  // The film ends once more after it was shown. `isOver` is what `bringFilmsBack` looks for later,
  // so it stands for coming back.
  expect(hiddenAtEnd(show(film)).isOver ? 'comes back' : 'stays hidden').toBe(after);
});

const onPreview = { isNext: true, isOnAir: false };
const onVero = { isNext: false, isOnAir: true };
/**
 * The clip lasts 60 seconds, but its range is 2 to 4. A start from the beginning thus seeks to 2,
 * and a position of 4 counts as the end.
 */
const trimmed = { startSec: 2, endSec: 4 };
// `isApart` is true for a start that a TAKE will cause, and false for a loop's jump or a start on
// Vero itself. At position 2 a clip that stands needs no cue, but one that plays does, since it
// will have moved on by then.
test.each([
  { name: 'where it begins on Vero', standing: onPreview, at: 12, cue: { atSec: 2, isApart: true } },
  { name: 'nothing, if it is already there', standing: onPreview, at: 2, cue: undefined },
  { name: 'nothing, if it resumes from where it is', autoPlay: 'resume', standing: onPreview, at: 3, cue: undefined },
  {
    name: 'the in point, if it would resume from its end',
    ...({ autoPlay: 'resume', standing: onPreview, at: 4 } as const),
    cue: { atSec: 2, isApart: true },
  },
  { name: 'where it begins with the show', standing: onVero, at: 12, cue: { atSec: 2, isApart: false } },
  { name: 'nothing, while it plays on Vero', playing: true, standing: onVero, at: 12, cue: undefined },
  {
    name: 'the in point of a loop',
    loop: true,
    playing: true,
    standing: onPreview,
    at: 3,
    cue: { atSec: 2, isApart: false },
  },
  {
    name: 'the in point, also while it plays on Preview',
    playing: true,
    standing: onPreview,
    at: 2,
    cue: { atSec: 2, isApart: true },
  },
] as const)('the next position: $name', ({ standing, at, cue, ...more }) => {
  const {
    playing = false,
    autoPlay = 'restart',
    loop = false,
  } = { ...more } as Partial<MediaPlaybackSettings> & { playing?: boolean };
  const media = { durationSec: 60, settings: settings({ ...trimmed, autoPlay, loop }) };
  expect(cueOf(media, { playing, positionSec: at }, standing)).toEqual(cue);
});
