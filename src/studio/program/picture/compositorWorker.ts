/*
 * Composes the shared picture, one tick of a grid at a time. Painted states go to the switcher
 * with their stills kept here, and moving pictures go to one input per source. On a tick, send
 * lets compose draw the current mix if something has changed, posts the result to the outlet, and
 * then reports which revision and take are shown. Between ticks, restock keeps orders and stills
 * in line with the scenes that the switcher holds.
 */
import { showLife } from '../../../workerLife';
import { createCanvasRing, drawPicture, type LayerBitmap, openPixelCanvas } from '../../drawing';
import type { Delivery, FromReceiver, Want } from '../../feeds';
import { type DrawLayer, drawMix } from './drawMix';
import { createFadeCheck } from './fadeCheck';
import { clockSince, startGrid } from './frameGrid';
import type { Composed, FromCompositor, PaintedState, RenderScene, ToCompositor } from './messages';
import { createSourceInput, type SourceInput } from './sourceInput';
import { createSwitcher, type Readiness } from './switcher';

/** Draws the picture on an even grid. All that it draws arrives in the size in which it stands: it only copies. */

const FPS_BEFORE_A_STATE = 60;
/** The outlet holds five frames, and encoders hold theirs until they have had time to read them. */
const FRAMES_IN_USE = 12;
/** An outlet that is further behind gets no more: every frame that waits for it takes new memory. */
const MOST_UNANSWERED = 3;

const tell = (message: FromCompositor) => postMessage(message);

const canvases = createCanvasRing(FRAMES_IN_USE);
const scratch = openPixelCanvas({ width: 1, height: 1 });
const switcher = createSwitcher();
const inputs = new Map<string, { input: SourceInput; port: MessagePort }>();
const stills = new Map<string, LayerBitmap>();
const checkFade = createFadeCheck((line) => tell({ kind: 'fade-checked', line }));

let now = clockSince(0);
/**
 * Raised when a scene, a source or the outlet changes, and cleared just before drawing. While it
 * is false and nothing fades, a tick goes out without a frame.
 */
let isStale = false;
let lastDrawn = { drawMs: 0, sourceCount: 0 };
let reportedRevision = 0;
let settledTake: number | undefined;

const wantsOf = (scenes: readonly RenderScene[], sourceId: string): Want[] => {
  const wants = scenes.flatMap(({ layers, stage }) =>
    layers.flatMap(({ key, moving }) => (moving?.sourceId === sourceId ? { key, layer: moving, stage } : [])),
  );
  // If two scenes want the same key, the later one's layer and stage win, because a Map keeps the
  // last value.
  return [...new Map(wants.map((want) => [want.key, want])).values()];
};

/** Orders what the scenes need, and lets go of what none needs any more. */
const restock = () => {
  const wanted = switcher.wanted();
  for (const [sourceId, { input }] of inputs) input.order(wantsOf(wanted, sourceId));
  // Waiting scenes count too: their stills have already arrived and would otherwise be closed
  // before they are needed.
  const keys = new Set(
    [...wanted, ...switcher.waiting()].flatMap(({ layers, placeholder }) => [
      placeholder,
      ...layers.map(({ key }) => key),
    ]),
  );
  for (const [key, { bitmap }] of stills) {
    if (keys.has(key)) continue;
    bitmap.close();
    stills.delete(key);
  }
};

const readinessOf = ({ layers }: RenderScene): Readiness => {
  // A source without a track has nothing that could be waited for.
  const late = layers.flatMap(({ key, moving }) => {
    const input = moving && inputs.get(moving.sourceId)?.input;
    return input && !input.isReady(key) ? { input, key } : [];
  });
  // A single late layer that is still awaited decides the result, however many others are merely
  // late.
  if (late.some(({ input, key }) => input.isAwaited(key))) return 'empty';
  return late.length > 0 ? 'late' : 'ready';
};

const drawLayer: DrawLayer = (context, { key, moving }) => {
  // A still stands in until the source has a picture for this key. With neither, the layer is not
  // counted, and a scene that counts none draws its placeholder.
  const video = moving && inputs.get(moving.sourceId)?.input.pictureOf(key);
  const still = stills.get(key);
  if (video) drawPicture(context, video.placement, video.bitmap, video.part);
  else if (still) context.drawImage(still.bitmap, still.x, still.y);
  return !!(video || still);
};

const compose = (atMs: number): Composed | undefined => {
  const startedAtMs = now();
  if (switcher.advance(atMs, readinessOf)) {
    isStale = true;
    restock();
  }
  const state = switcher.shown();
  if (!state) return undefined;

  const shares = switcher.mixAt(atMs);
  const scenes = shares.map(({ scene }) => scene);
  for (const [sourceId, { input }] of inputs) {
    const keys = wantsOf(scenes, sourceId).map(({ key }) => key);
    // The input must advance even when no shown scene uses it, so its call stays to the left of
    // the check for keys.
    if (input.advance(startedAtMs, 1000 / state.fps, keys) && keys.length > 0) isStale = true;
  }

  const tick = { atMs, fps: state.fps, revision: state.revision };
  if (!isStale && !switcher.isFading()) return { ...tick, ...lastDrawn };
  isStale = false;
  const picture = canvases.next(state.size);
  const sourceCount = drawMix(picture, scratch, shares, drawLayer);
  if (switcher.isFading()) checkFade(picture, state);
  // Its alpha is discarded only where it leaves: a bitmap of a frame without alpha is a copy.
  const frame = new VideoFrame(picture.canvas, { timestamp: Math.round(atMs * 1000) });
  lastDrawn = { drawMs: Math.round((now() - startedAtMs) * 100) / 100, sourceCount };
  return { ...tick, ...lastDrawn, frame };
};

const reportShown = () => {
  const state = switcher.shown();
  if (!state) return;
  const { revision, isAwaited, take: shown } = state;
  if (isAwaited && revision !== reportedRevision) tell({ kind: 'shown', revision });
  reportedRevision = revision;
  const take = shown.number;
  // A take is reported once: while take 5 fades in, each tick returns here, and the first one
  // after the fade reports it.
  if (take === settledTake || switcher.isFading()) return;
  settledTake = take;
  tell({ kind: 'settled', take });
};

const receiveState = ({ data: { state, bitmaps } }: MessageEvent<PaintedState>) => {
  for (const [key, bitmap] of bitmaps) {
    stills.get(key)?.bitmap.close();
    stills.set(key, bitmap);
  }
  // The state is offered before restocking, which would otherwise close new stills whose keys no
  // known scene names yet.
  switcher.offer(state, now());
  restock();
};

const dropSource = (sourceId: string) => {
  inputs.get(sourceId)?.input.clear();
  inputs.get(sourceId)?.port.close();
  inputs.delete(sourceId);
  isStale = true;
};

const connectSource = (sourceId: string, port: MessagePort) => {
  const known = inputs.get(sourceId);
  known?.port.close();
  // The clock is read through a function because connectOutlet replaces `now`; an input made
  // earlier would otherwise keep the old clock.
  const input = known?.input ?? createSourceInput(() => now());
  port.onmessage = ({ data }: MessageEvent<Delivery>) => {
    input.receive(data);
    port.postMessage('received' satisfies FromReceiver);
  };
  inputs.set(sourceId, { input, port });
  input.connect((order) => port.postMessage(order));
  restock();
};

let outlet: MessagePort | undefined;
let unanswered = 0;

const send = (atMs: number) => {
  // With three ticks unanswered, nothing is composed and the switcher does not advance. The next
  // answer brings the count to two, and ticks are composed again.
  const composed = outlet && unanswered < MOST_UNANSWERED ? compose(atMs) : undefined;
  if (!composed) return;
  unanswered += 1;
  outlet?.postMessage(composed, composed.frame ? [composed.frame] : []);
  reportShown();
};

const connectOutlet = (port: MessagePort, epoch: number) => {
  // The grid starts once, after the clock is set. A later outlet only takes over the ticks that
  // already run.
  if (!outlet) {
    now = clockSince(epoch);
    startGrid(now, () => switcher.shown()?.fps ?? FPS_BEFORE_A_STATE, send);
  }
  outlet = port;
  unanswered = 0;
  port.onmessage = () => {
    // A late answer from a replaced outlet must not count: it could take the number below zero and
    // let more than three ticks wait.
    if (port === outlet) unanswered -= 1;
  };
  // A new outlet has no picture that it could repeat.
  isStale = true;
};

self.onmessage = ({ data }: MessageEvent<ToCompositor>) => {
  if (data.kind === 'painter') data.port.onmessage = receiveState;
  else if (data.kind === 'outlet') connectOutlet(data.port, data.epoch);
  else if (data.port) connectSource(data.sourceId, data.port);
  else dropSource(data.sourceId);
};
showLife();
