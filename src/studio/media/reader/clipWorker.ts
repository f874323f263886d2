import { clockZero } from '../../../clockZero';
import { type ClockReading, createClipClock } from './clipClock';
import { type Film, openFilm, type Reel } from './film';
import { openMediaFile } from './openMediaFile';
import { openScreen, type Screen } from './screen';

/**
 * Reads one clip and shows each frame when the sound reaches it. Other frames can be cued meanwhile: for the same
 * track, as in a loop, or for a track of their own, for a scene that is about to go on air.
 */
export type ToClip =
  | { kind: 'open'; address: string; frames: WritableStream<VideoFrame> }
  | { kind: 'clock'; reading: ClockReading }
  /** Shows the clip from a position on. */
  | { kind: 'show'; fromSec: number }
  /** With `frames`, the first frame appears there at once. */
  | { kind: 'cue'; fromSec: number; frames?: WritableStream<VideoFrame> }
  | { kind: 'uncue' }
  /** Shows the cued frames, on the track for which they were cued. */
  | { kind: 'start' }
  /** The clip is not visible: decodes nothing, and the last frame stays. */
  | { kind: 'rest' };
export type FromClip = { kind: 'started' | 'failed' };

/** The browser may run a longer timer up to 8 ms late. */
const LONGEST_EXACT_TIMER_MS = 30;
/** The program shows 60 frames a second at most. */
const LEAST_GAP_MS = 12;
/** Shows a late frame after this time, so that the picture still moves when the decoder is too slow. */
const LONGEST_GAP_MS = 250;

type Run = { reel: Reel; screen: Screen; isOver: boolean };

const tell = (news: FromClip) => postMessage(news);

const clock = createClipClock();
let film: Film | undefined;
let screen: Screen | undefined;
let shown: Run | undefined;
let cued: Run | undefined;

const zeroMs = clockZero();
const now = () => zeroMs + performance.now();

const sleepers = new Set<() => void>();
const wake = () => {
  for (const end of [...sleepers]) end();
};
const sleep = (ms: number) =>
  new Promise<void>((woken) => {
    const end = () => {
      clearTimeout(timer);
      sleepers.delete(end);
      woken();
    };
    const timer = Number.isFinite(ms) ? setTimeout(end, Math.min(ms, LONGEST_EXACT_TIMER_MS)) : undefined;
    sleepers.add(end);
  });

const untilShown = async (run: Run) => {
  while (run !== shown && !run.isOver) await sleep(Number.POSITIVE_INFINITY);
};
const untilDue = async (run: Run, atSec: number) => {
  await untilShown(run);
  for (;;) {
    const waitMs = clock.msUntil(atSec, now());
    if (run.isOver || waitMs < 1) return;
    await sleep(waitMs);
  }
};

const isLeftOut = ({ timestamp, duration }: VideoFrame, gapMs: number): boolean => {
  const isPast = clock.msUntil((timestamp + (duration ?? 0)) / 1e6, now()) < 0;
  return gapMs < LEAST_GAP_MS || (isPast && gapMs < LONGEST_GAP_MS);
};

const play = async (run: Run) => {
  let shownAtMs: number | undefined;
  for (let frame = await run.reel.next(); frame; frame = await run.reel.next()) {
    if (shownAtMs !== undefined) await untilDue(run, frame.timestamp / 1e6);
    else if (run.screen === screen) await untilShown(run);
    if (run.isOver) return frame.close();
    if (shownAtMs !== undefined && isLeftOut(frame, now() - shownAtMs)) {
      frame.close();
      continue;
    }
    run.screen.show(frame);
    if (shownAtMs === undefined) tell({ kind: 'started' });
    shownAtMs = now();
  }
};

const begin = (fromSec: number, on: Screen | undefined): Run | undefined => {
  if (!film || !on) return undefined;
  const run = { reel: film.openReel(fromSec), screen: on, isOver: false };
  play(run).catch(() => run.isOver || tell({ kind: 'failed' }));
  return run;
};

const end = (run: Run | undefined) => {
  if (!run) return;
  run.isOver = true;
  run.reel.close();
  wake();
};
const uncue = () => {
  end(cued);
  if (cued?.screen !== screen) cued?.screen.close();
  cued = undefined;
};

const startCued = () => {
  if (!cued) return;
  end(shown);
  if (cued.screen !== screen) screen?.close();
  shown = cued;
  screen = cued.screen;
  cued = undefined;
  wake();
};

const open = async (address: string, frames: WritableStream<VideoFrame>) => {
  screen = openScreen(frames);
  const track = await openMediaFile(address).getPrimaryVideoTrack();
  if (track) film = await openFilm(track);
};

const obey = (message: ToClip): void | Promise<void> => {
  switch (message.kind) {
    case 'open':
      return open(message.address, message.frames);
    case 'show':
      end(shown);
      shown = begin(message.fromSec, screen);
      return;
    case 'cue':
      uncue();
      cued = begin(message.fromSec, message.frames ? openScreen(message.frames) : screen);
      return;
    case 'uncue':
      return uncue();
    case 'start':
      return startCued();
    case 'rest':
      uncue();
      end(shown);
      shown = undefined;
  }
};

let inOrder: Promise<unknown> = Promise.resolve();
self.onmessage = ({ data }: MessageEvent<ToClip>) => {
  if (data.kind === 'clock') {
    clock.read(data.reading);
    return wake();
  }
  // The first message opens the file, which takes a moment.
  inOrder = inOrder.then(() => obey(data)).catch(() => tell({ kind: 'failed' }));
};
