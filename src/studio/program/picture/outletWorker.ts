import { showLife } from '../../../workerLife';
import { type BitrateFiller, createBitrateFiller } from './bitrateFiller';
import { clockSince, slotAt, startGrid } from './frameGrid';
import type { Composed, FromOutlet, ToOutlet, ViewShape } from './messages';
import { createTrackSink, createViewerSink, holdPicture, type Picture, type Sink } from './outletViews';

/**
 * Sends the picture to every view. While the compositor is silent it repeats the last picture, so a compositor can be
 * replaced without interrupting a broadcast or a recording.
 */

const REPEATS_AFTER_MS = 100;
/** Long enough for a compositor that is merely late: its replacement would be late, too. */
const STALLED_AFTER_MS = 1000;
/** A new compositor waits for fonts, pictures and sources, perhaps on a busy computer. */
const STARTS_WITHIN_MS = 15_000;
const COUNTS_EVERY_MS = 1000;

type View = {
  shape: ViewShape;
  sink: Sink;
  filler?: BitrateFiller;
  fromRevision: number;
  lastAtMs: number;
  frames: number;
  window: { startedAtMs: number; frames: number };
};

const tell = (message: FromOutlet) => postMessage(message);

const views = new Map<number, View>();

let now = clockSince(0);
let compositor: MessagePort | undefined;
let picture: Picture | undefined;
let last = { fps: 30, revision: 0, drawMs: 0, heardAtMs: 0 };
/** Counted in this worker's own ticks: after the computer was asleep or overloaded, the compositor is not lost. */
let patienceMs = STARTS_WITHIN_MS;

const count = (id: number, view: View, atMs: number, sourceCount: number) => {
  view.frames += 1;
  view.window.frames += 1;
  const elapsedMs = atMs - view.window.startedAtMs;
  const isFirst = view.frames === 1;
  if (!isFirst && elapsedMs < COUNTS_EVERY_MS - 1) return;
  const renderFps = isFirst ? 0 : Math.round((view.window.frames * 1000) / elapsedMs);
  view.window = { startedAtMs: atMs, frames: 0 };
  tell({ kind: 'counts', id, counts: { renderFps, drawMs: last.drawMs, sourceCount, frames: view.frames } });
};

/** Serves the views that need no copy first. A view with a lower rate skips frames. */
const emit = (atMs: number) => {
  const shown = picture;
  if (!shown) return;
  const needsCopy = ([, { shape, filler }]: [number, View]) => Number(!!filler || shape.width !== shown.bitmap.width);
  for (const [id, view] of [...views].sort((a, b) => needsCopy(a) - needsCopy(b))) {
    const { fps } = view.shape;
    const slotAtMs = (slotAt(atMs, fps) * 1000) / fps;
    if (last.revision < view.fromRevision || slotAtMs <= view.lastAtMs) continue;
    if (!view.sink.send(shown, view.shape, Math.round(slotAtMs * 1000))) continue;
    view.lastAtMs = slotAtMs;
    count(id, view, slotAtMs, shown.sourceCount);
  }
};

const adopt = async ({ atMs, fps, revision, frame, drawMs, sourceCount }: Composed) => {
  if (frame) {
    // The bitmap shares the frame's pixels. Drawing the frame itself would copy them first.
    const bitmap = await createImageBitmap(frame).finally(() => frame.close());
    picture?.bitmap.close();
    picture = holdPicture(bitmap, sourceCount);
  }
  last = { fps, revision, drawMs, heardAtMs: now() };
  patienceMs = STALLED_AFTER_MS;
  emit(atMs);
};

let inOrder = Promise.resolve();
const receive = ({ data }: MessageEvent<Composed>) => {
  const sender = compositor;
  inOrder = inOrder
    .then(() => adopt(data))
    .catch(reportError)
    .then(() => sender?.postMessage('received'));
};

const bridgeSilence = (atMs: number) => {
  if (atMs - last.heardAtMs < REPEATS_AFTER_MS) return;
  emit(atMs);
  patienceMs -= 1000 / last.fps;
  if (patienceMs > 0) return;
  patienceMs = STARTS_WITHIN_MS;
  tell({ kind: 'stalled' });
};

const addView = ({ id, shape, fromRevision, port, role }: Extract<ToOutlet, { kind: 'add' }>) => {
  const filler = role === 'published' ? createBitrateFiller() : undefined;
  const sink = role === 'viewer' ? createViewerSink(port) : createTrackSink(port, filler);
  views.set(id, { shape, sink, filler, fromRevision, lastAtMs: -1, frames: 0, window: { startedAtMs: 0, frames: 0 } });
};

self.onmessage = ({ data }: MessageEvent<ToOutlet>) => {
  if (data.kind === 'compositor') {
    if (!compositor) {
      now = clockSince(data.epoch);
      startGrid(now, () => last.fps, bridgeSilence);
    }
    compositor?.close();
    compositor = data.port;
    compositor.onmessage = receive;
    patienceMs = STARTS_WITHIN_MS;
    return;
  }
  if (data.kind === 'add') return addView(data);
  const view = views.get(data.id);
  if (!view) return;
  if (data.kind === 'reshape') view.shape = data.shape;
  else if (data.kind === 'sent') view.filler?.record(data.entry, data.maxKbps);
  else {
    view.sink.close();
    views.delete(data.id);
  }
};
showLife();
