import { BOX_HEADER_BYTES, wholeBoxAt } from '../../../bridge/media/mp4Pieces';
import type { ReplayRun } from '../../../bridge/media/recording';

export const REPLAY_LENGTHS = [15, 30] as const;
type ReplayLength = (typeof REPLAY_LENGTHS)[number];
const USUAL_LENGTH: ReplayLength = 30;
const LENGTH_KEY = 'varnelo.studio.replay-seconds.v1';

const REPLAY_WINDOW_MS = (Math.max(...REPLAY_LENGTHS) + 2) * 1000;
/** A fragment's sound can begin before its picture, so a shorter piece of it may have no picture at all. */
const SHORTEST_OPENING_MS = 200;
const REPLAY_MEMORY_BYTES = 80 * 1024 * 1024;

/**
 * `at` is when the fragment was buffered, which is the end of what it shows. All times are on the page's steady clock.
 */
type ReplayFragment = { at: number; bytes: Uint8Array };
/** The start of one recorder's output, which all its fragments need. */
export type Head = { init: Uint8Array; startedAt: number };
/** `cutAt` is the end of the broadcast, if the recorder ran longer. */
export type FedFragment = ReplayFragment & { head: Head; beginsAt: number; cutAt?: number };

export const readReplaySeconds = (storage: Pick<Storage, 'getItem'>): ReplayLength => {
  try {
    return REPLAY_LENGTHS.find((seconds) => seconds === Number(storage.getItem(LENGTH_KEY))) ?? USUAL_LENGTH;
  } catch {
    return USUAL_LENGTH;
  }
};

export const writeReplaySeconds = (storage: Pick<Storage, 'setItem'>, seconds: number): void => {
  try {
    storage.setItem(LENGTH_KEY, String(seconds));
  } catch {
    // The length stays what it was.
  }
};

const bytesOf = (fragments: readonly ReplayFragment[]): number =>
  fragments.reduce((sum, { bytes }) => sum + bytes.length, 0);

/** Counts back from the newest fragment, so that the end of a broadcast can be saved long afterwards. */
export const selectClipFragments = <Fragment extends ReplayFragment>(
  fragments: readonly Fragment[],
  seconds: number,
  now: number,
) => {
  const cutoff = Math.min(now, fragments.at(-1)?.at ?? now) - seconds * 1000;
  return fragments.slice(fragments.findIndex(({ at }) => at > cutoff));
};

/** Recorders overlap when one replaces another. Each run is cut where the next one begins, at its key frame. */
export const selectClipRuns = (held: readonly FedFragment[], seconds: number, now: number): ReplayRun[] => {
  const heads = [...new Set(held.map(({ head }) => head))].sort((a, b) => a.startedAt - b.startedAt);
  const inOrder = heads.flatMap((head, index) => {
    const own = held.filter((fragment) => fragment.head === head);
    const cutAt = heads[index + 1]?.startedAt ?? own.at(-1)?.cutAt;
    if (cutAt === undefined) return own;
    return own
      .filter(({ beginsAt }) => beginsAt < cutAt)
      .map((fragment) => ({ ...fragment, cutAt, at: Math.min(fragment.at, cutAt) }));
  });
  const selected = selectClipFragments(inOrder, seconds, now);
  const [first] = selected;
  if (first?.cutAt !== undefined && first.cutAt - first.beginsAt < SHORTEST_OPENING_MS) selected.shift();
  return heads.flatMap((head) => {
    const own = selected.filter((fragment) => fragment.head === head);
    const cutAt = own.at(-1)?.cutAt;
    const cutAtSeconds = cutAt === undefined ? undefined : (cutAt - head.startedAt) / 1000;
    return own.length > 0 ? [{ init: head.init, fragments: own.map(({ bytes }) => bytes), cutAtSeconds }] : [];
  });
};

/** Adds a fragment and drops old ones. The newest always stays. */
export const withFragment = <Fragment extends ReplayFragment>(fragments: readonly Fragment[], newest: Fragment) => {
  const kept = [...fragments.filter(({ at }) => at >= newest.at - REPLAY_WINDOW_MS), newest];
  while (kept.length > 1 && bytesOf(kept) > REPLAY_MEMORY_BYTES) kept.shift();
  return kept;
};

/** The contents of all boxes at the end of this path. */
const boxesAt = (bytes: Uint8Array, [type, ...deeper]: string[]): Uint8Array[] => {
  if (!type) return [bytes];
  const found: Uint8Array[] = [];
  for (let start = 0, box = wholeBoxAt(bytes, 0); box; start = box.end, box = wholeBoxAt(bytes, start))
    if (box.type === type) found.push(...boxesAt(bytes.subarray(start + BOX_HEADER_BYTES, box.end), deeper));
  return found;
};

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

/** Where the earliest track of an MP4 fragment begins, in its recorder's time. Version 1 of a box has longer times. */
export const fragmentSeconds = (init: Uint8Array, fragment: Uint8Array): number => {
  const scales = boxesAt(init, ['moov', 'trak', 'mdia', 'mdhd']).map((box) => viewOf(box).getUint32(box[0] ? 20 : 12));
  const starts = boxesAt(fragment, ['moof', 'traf']).flatMap((track) => {
    const [header] = boxesAt(track, ['tfhd']);
    const [time] = boxesAt(track, ['tfdt']);
    const scale = header && scales[viewOf(header).getUint32(4) - 1];
    if (!scale || !time) return [];
    return (time[0] ? Number(viewOf(time).getBigUint64(4)) : viewOf(time).getUint32(4)) / scale;
  });
  return starts.length > 0 ? Math.min(...starts) : 0;
};
