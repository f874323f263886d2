const BOX_HEADER_BYTES = 8;

export const REPLAY_LENGTHS = [15, 30] as const;
type ReplayLength = (typeof REPLAY_LENGTHS)[number];
const USUAL_LENGTH: ReplayLength = 30;
const LENGTH_KEY = 'varnelo.studio.replay-seconds.v1';

const REPLAY_WINDOW_MS = (Math.max(...REPLAY_LENGTHS) + 2) * 1000;
const REPLAY_MEMORY_BYTES = 80 * 1024 * 1024;

/** `at` is when it was buffered, by the clock on the wall: the end of what it shows. */
export type ReplayFragment = { at: number; bytes: Uint8Array };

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

/** Counted back from the newest fragment, so that the end of a broadcast can be saved long after it. */
export const selectClipFragments = (fragments: readonly ReplayFragment[], seconds: number, now: number) => {
  const cutoff = Math.min(now, fragments.at(-1)?.at ?? now) - seconds * 1000;
  return fragments.slice(fragments.findIndex(({ at }) => at > cutoff));
};

/** The newest one always stays. */
export const withFragment = (fragments: readonly ReplayFragment[], newest: ReplayFragment): ReplayFragment[] => {
  const kept = [...fragments.filter(({ at }) => at >= newest.at - REPLAY_WINDOW_MS), newest];
  while (kept.length > 1 && bytesOf(kept) > REPLAY_MEMORY_BYTES) kept.shift();
  return kept;
};

/** A chunk can be a megabyte, and fresh memory holds up the page: it is copied only when something waits for it. */
const joined = (first: Uint8Array, second: Uint8Array): Uint8Array => {
  if (first.length === 0) return second;
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
};

/** The box that begins here, once all of it has come. */
const wholeBoxAt = (bytes: Uint8Array, offset: number): { type: string; end: number } | undefined => {
  const left = bytes.length - offset;
  if (left < BOX_HEADER_BYTES) return undefined;
  const view = new DataView(bytes.buffer, bytes.byteOffset + offset, left);
  const isLong = view.getUint32(0) === 1;
  if (isLong && left < 2 * BOX_HEADER_BYTES) return undefined;
  const size = isLong ? Number(view.getBigUint64(BOX_HEADER_BYTES)) : view.getUint32(0);
  if (size < BOX_HEADER_BYTES) throw new Error('The replay recorder produced media that cannot be read.');
  const type = String.fromCharCode(...bytes.subarray(offset + 4, offset + BOX_HEADER_BYTES));
  return size <= left ? { type, end: offset + size } : undefined;
};

/** Takes a recorder's chunks and gives the pieces that they complete: first the file's head, then its fragments. */
export type Splitter = (chunk: Uint8Array) => Uint8Array[];

/** Chunks end anywhere: a head comes in two, two fragments come in one. The head ends with "moov", a fragment with "mdat". */
export const createMp4Splitter = (): Splitter => {
  let waiting: Uint8Array = new Uint8Array();
  return (chunk) => {
    const bytes = joined(waiting, chunk);
    const pieces: Uint8Array[] = [];
    let start = 0;
    for (let box = wholeBoxAt(bytes, 0); box; box = wholeBoxAt(bytes, box.end)) {
      if (box.type !== 'moov' && box.type !== 'mdat') continue;
      pieces.push(bytes.subarray(start, box.end));
      start = box.end;
    }
    waiting = bytes.subarray(start);
    return pieces;
  };
};
