/*
 * Checks which commands `decide` gives when Vero changes from one look to another, and when a show
 * or a recording begins while the look stays the same. Each row pairs the clip's transport with a
 * look before and a look now, which `lookAt` fills up from defaults. `commandsOf` then reduces the
 * orders to their command types, in order. An order without commands and no order at all therefore
 * both count as `nothing`.
 */
import { expect, test } from 'vitest';
import { type MediaSource, normalizeMediaMetadata, normalizeMediaPlaybackSettings } from '../../composition';
import type { Transport } from '../transport/playback';
import type { ClipUse } from './clipUses';
import { decide, type Look, type Order } from './decide';

/**
 * Settings come first, fields of the source second. The range starts at 2 and the film lasts 60
 * seconds, which gives the positions 2, 12 and 60 below their meaning: in point, midway and end.
 */
const clip = (settings: object = {}, more: Partial<MediaSource> = {}): MediaSource => ({
  id: 'clip',
  name: 'Clip',
  kind: 'video',
  filePath: '/film.mp4',
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  settings: normalizeMediaPlaybackSettings({ startSec: 2, ...settings }),
  metadata: normalizeMediaMetadata({ durationSec: 60 }),
  ...more,
});
const film = clip();
const jingle = clip({}, { kind: 'audio' });
const loop = clip({ loop: true });
const song = clip({ onInactive: 'keep' });

const use = (source: MediaSource, more: Partial<ClipUse>): ClipUse => ({
  source,
  isEdited: false,
  isActiveHere: false,
  isNext: false,
  isOnAir: false,
  isHeld: false,
  isSeen: false,
  isWaiting: false,
  audience: 'nobody',
  ...more,
});
const onVero = (source: MediaSource) => use(source, { isOnAir: true, isHeld: true, audience: 'everybody' });
const onPreview = (source: MediaSource) => use(source, { isEdited: true, audience: 'operator' });
/**
 * Still held by an outgoing picture, but no longer on air. `decide` gives the inactive commands
 * when `isHeld` is lost, not at the TAKE.
 */
const fadingOut = (source: MediaSource) => use(source, { isHeld: true });
/**
 * Kept from Vero: heard, but not held. A return therefore counts as an arrival, yet the clip is
 * not started again, because the audience already hears it.
 */
const heardOnly = (source: MediaSource) => use(source, { audience: 'everybody' });

type Given = { use?: ClipUse } & Partial<Omit<Look, 'uses'>>;
/**
 * Both looks default to the same production and scene, so a row names just what differs. Without
 * `copy` a held clip has no occasion to start, as during an edit.
 */
const lookAt = ({ use: one, ...more }: Given): Look => ({
  system: 'studio',
  sceneId: 'first',
  aside: new Set(),
  uses: new Map(one ? [['clip', one]] : []),
  ...more,
});
const copy = { sceneId: 'copy' };
const webinar = { system: 'varbinar' } as const;
/**
 * Whether this matters depends on the rest of the look. It spares a clip that is missing from the
 * uses now, or one that returns with a change of `system`. While the production stays the same and
 * still lists the clip, it starts and pauses as usual.
 */
const aside = { aside: new Set(['clip']) };

const plays: Transport = { playing: true, positionSec: 12 };
const paused: Transport = { playing: false, positionSec: 12 };
const isOver: Transport = { playing: false, positionSec: 60 };
/**
 * No entry in the transports, which is not the same as paused: such a clip gets no command when it
 * leaves Vero, and on arrival its position is taken from the record, as with the film that was
 * over yesterday at 60.
 */
const neverStarted = undefined;
const commandsOf = (orders: Order[]) => orders.flatMap(({ commands }) => commands.map(({ type }) => type));
const [begins, nothing] = [['restart'], []];

type Case = [clip: string, state: Transport | undefined, before: Given, now: Given, does: string[]];
// A changed `filePath` makes the clip a new one under the same id. On Vero it is stopped and then
// begins as an arrival, in that order; on Preview it is just stopped.
test.each<Case>([
  ['comes on Vero', neverStarted, {}, { use: onVero(film) }, begins],
  ['comes on Vero, and played on Preview', plays, { use: onPreview(film) }, { use: onVero(film) }, begins],
  ['comes on Vero, with "Do nothing"', paused, {}, { use: onVero(clip({ autoPlay: 'off' })) }, nothing],
  ['comes back, and was still heard', plays, { use: heardOnly(song) }, { use: onVero(song) }, nothing],
  ['stays on Vero during an edit', paused, { use: onVero(film) }, { use: onVero(film) }, nothing],
  [
    'film: is over, and a copy of its scene comes',
    isOver,
    { use: onVero(film) },
    { use: onVero(film), ...copy },
    begins,
  ],
  [
    'film: has returned to its in point, and a copy of its scene comes',
    { playing: false, positionSec: 2 },
    { use: onVero(clip({ onEnd: 'rewind' })) },
    { use: onVero(clip({ onEnd: 'rewind' })), ...copy },
    begins,
  ],
  [
    'film: was over yesterday, and a copy of its scene comes',
    neverStarted,
    { use: onVero({ ...film, positionSec: 60 }) },
    { use: onVero({ ...film, positionSec: 60 }), ...copy },
    begins,
  ],
  [
    'film: was paused, and a copy of its scene comes',
    paused,
    { use: onVero(film) },
    { use: onVero(film), ...copy },
    nothing,
  ],
  [
    'jingle: is over, and a copy of its scene comes',
    isOver,
    { use: onVero(jingle) },
    { use: onVero(jingle), ...copy },
    nothing,
  ],
  [
    'gets another file on Vero',
    plays,
    { use: onVero(film) },
    { use: onVero({ ...film, filePath: '/next.mp4' }) },
    ['stop', 'restart'],
  ],
  [
    'gets another file on Preview',
    neverStarted,
    { use: onPreview(film) },
    { use: onPreview({ ...film, filePath: '/next.mp4' }) },
    ['stop'],
  ],
  ['is fading out', plays, { use: onVero(film) }, { use: fadingOut(film) }, nothing],
  ['has left Vero', plays, { use: fadingOut(film) }, {}, ['pause']],
  ['has left Vero, with "Stop and reset"', plays, { use: onVero(clip({ onInactive: 'stop' })) }, {}, ['stop']],
  ['has left Vero, with "Keep playing"', plays, { use: onVero(song) }, {}, nothing],
  ['has left Vero, and was never started', neverStarted, { use: onVero(loop) }, {}, nothing],
  ['is put aside with its production', plays, { use: onVero(film) }, { ...webinar, ...aside }, nothing],
  [
    'has faded out, put aside with its production',
    plays,
    { use: fadingOut(film), ...webinar, ...aside },
    { ...webinar, ...aside },
    nothing,
  ],
  ['comes back with its production', isOver, { ...webinar, ...aside }, { use: onVero(film) }, nothing],
  ['comes on Vero, and the other production has it, too', paused, aside, { use: onVero(film), ...aside }, begins],
  [
    'has left Vero, and the other production has it, too',
    plays,
    { use: onVero(film), ...aside },
    { use: onPreview(film), ...aside },
    ['pause'],
  ],
])('a clip that %s', (_what, transport, before, now, does) => {
  expect(commandsOf(decide(lookAt(before), lookAt(now), transport ? { clip: transport } : {}))).toEqual(does);
});

test.each<['show' | 'recording', string, MediaSource, Transport | undefined, string[]]>([
  ['show', 'a film that stands', film, paused, begins],
  ['show', 'a loop that stands', loop, paused, begins],
  ['show', 'a jingle that stands', jingle, isOver, nothing],
  ['show', 'a film that plays', film, plays, nothing],
  ['recording', 'a loop that was never started', loop, neverStarted, begins],
  ['recording', 'a loop that was paused', loop, paused, nothing],
  ['recording', 'a film that was never started', film, neverStarted, nothing],
])('when a %s begins: %s', (event, _what, source, transport, does) => {
  // The same look serves as before and now, so neither an arrival nor a change of scene can cause
  // a start. What begins here is due to the event alone.
  const look = lookAt({ use: onVero(source) });
  expect(commandsOf(decide(look, look, transport ? { clip: transport } : {}, event))).toEqual(does);
});
