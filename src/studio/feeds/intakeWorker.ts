import { showLife } from '../../workerLife';
import type { Size } from '../composition';
import { openPixelCanvas } from '../drawing';
import { createFilterRunner, createPersonFinder } from '../filters';
import { createHeldPicture, frameHasAlpha, sizeOfFrame } from './heldPicture';
import type { FrameReport, FromIntake, ToIntake } from './messages';
import { createCompositorViewer, createSurfaceViewer, type Viewer } from './viewers';

/**
 * Reads one track. It keeps the newest frame and nothing else; only while somebody looks is that frame converted, and
 * scaled once for each size in which it is shown.
 */

const REPORT_EVERY_MS = 100;
/**
 * A compositor takes any answer for a source's first picture, and goes on air with it. So there is none before that has
 * come, unless it takes longer than this from the start of the intake, or from the end of the source's rest.
 */
const FIRST_PICTURE_WITHIN_MS = 2000;
const PICTURE_AFTER_REST_WITHIN_MS = 1000;
/** Of a frame time. A source that is twice as fast as the output gives every second frame, a trembling one all. */
const TOO_SOON = 0.6;

const compositors = new Map<number, Viewer>();
const surfaces = new Map<number, ReturnType<typeof createSurfaceViewer>>();
/** Who has not seen the held picture in the shape that they ask for. */
const waiting = new Set<Viewer>();
const pixelRequests = new Map<number, Size | undefined>();

let reader: ReadableStreamDefaultReader<VideoFrame> | undefined;
let unconverted: VideoFrame | undefined;
let received = 0;
let convertedSequence = 0;
let frameTimeUs = 1e6 / 30;
let shownTimestampUs = Number.NEGATIVE_INFINITY;
let lastOfBurst: ReturnType<typeof setTimeout> | undefined;
let isServing = false;
/** What the source showed before its rest is old, so whoever looks waits for its next picture. */
let isResting = false;
let rests = 0;
let awaitedUntilMs = FIRST_PICTURE_WITHIN_MS;

const tell = (message: FromIntake, transfer: Transferable[] = []) => postMessage(message, { transfer });
const lookers = (): Viewer[] =>
  isResting ? [] : [...compositors.values(), ...surfaces.values()].filter(({ isLooking }) => isLooking());

let unreported: FrameReport | undefined;
let reportPause: ReturnType<typeof setTimeout> | undefined;
const sendReport = () => {
  reportPause = unreported && setTimeout(sendReport, REPORT_EVERY_MS);
  if (unreported) tell({ kind: 'frame', ...unreported });
  unreported = undefined;
};

const convertNewest = async () => {
  const frame = unconverted;
  if (!frame) return;
  const sequence = received;
  const restsBefore = rests;
  unconverted = undefined;
  shownTimestampUs = frame.timestamp;
  try {
    await picture.take(frame);
    if (rests !== restsBefore) return picture.forget();
    convertedSequence = sequence;
    for (const viewer of lookers()) waiting.add(viewer);
  } catch {
    // The picture before it stays, and the next frame may be whole again.
  } finally {
    frame.close();
  }
};

const answerPixels = async (id: number, wanted?: Size) => {
  const shown = await picture.shown();
  const size = wanted ?? picture.size();
  if (!shown || !size) return tell({ kind: 'pixels', id });
  const context = openPixelCanvas(size, shown.hasAlpha());
  shown.drawInto(context);
  const pixels = context.getImageData(0, 0, size.width, size.height);
  tell({ kind: 'pixels', id, pixels }, [pixels.data.buffer]);
};

const serve = async () => {
  if (isServing) return;
  isServing = true;
  try {
    while (waiting.size > 0 || pixelRequests.size > 0) {
      await convertNewest();
      const served = lookers().filter((viewer) => waiting.has(viewer));
      const requests = [...pixelRequests];
      waiting.clear();
      pixelRequests.clear();
      for (const viewer of served) await viewer.show(picture, convertedSequence);
      for (const [id, size] of requests) await answerPixels(id, size);
    }
  } finally {
    isServing = false;
  }
};

/** After the messages that have arrived: of a drag's many shapes only the last is drawn. */
const serveSoon = (viewer: Viewer) => {
  if (waiting.size === 0) setTimeout(serve);
  waiting.add(viewer);
};

/** Their filters had to wait for something, as for the person in the picture. */
const showAgain = () => {
  for (const viewer of lookers()) waiting.add(viewer);
  serve();
};
const person = createPersonFinder({ askForModel: () => tell({ kind: 'needs-person' }), onFound: showAgain });
const picture = createHeldPicture(
  createFilterRunner({
    person,
    onReady: showAgain,
    onFailure: (message) => tell({ kind: 'filter-failed', message }),
  }),
);

const showNewest = () => {
  if (!unconverted) return;
  for (const viewer of lookers()) waiting.add(viewer);
  serve();
};

const rest = () => {
  rests += 1;
  unconverted?.close();
  unconverted = undefined;
  picture.forget();
};

const goOn = () => {
  awaitedUntilMs = Math.max(awaitedUntilMs, performance.now() + PICTURE_AFTER_REST_WITHIN_MS);
  showAgain();
};

const accept = (frame: VideoFrame) => {
  // It was under way when the source was told to rest.
  if (isResting) return frame.close();
  unconverted?.close();
  unconverted = frame;
  received += 1;
  unreported = {
    size: sizeOfFrame(frame),
    hasAlpha: frameHasAlpha(frame),
    sequence: received,
    timestampUs: frame.timestamp,
  };
  if (!reportPause) sendReport();

  clearTimeout(lastOfBurst);
  // A screen sends only changes, so a frame that is left out may be the last one for a long time.
  if (Math.abs(frame.timestamp - shownTimestampUs) < frameTimeUs * TOO_SOON)
    lastOfBurst = setTimeout(showNewest, frameTimeUs / 1000);
  else showNewest();
};

const read = async (frames: ReadableStream<VideoFrame>) => {
  reader = frames.getReader();
  for (let next = await reader.read(); !next.done; next = await reader.read()) accept(next.value);
};

const end = async () => {
  await reader?.cancel().catch(() => {});
  unconverted?.close();
  close();
};

self.onmessage = ({ data }: MessageEvent<ToIntake>) => {
  switch (data.kind) {
    case 'read':
      return read(data.frames);
    case 'rate':
      frameTimeUs = 1e6 / data.fps;
      return;
    case 'rest':
      isResting = data.isResting;
      return isResting ? rest() : goOn();
    case 'connect': {
      const viewer = createCompositorViewer({
        port: data.port,
        awaitedUntilMs: () => awaitedUntilMs,
        onBehind: () => serveSoon(viewer),
      });
      return compositors.set(data.id, viewer);
    }
    case 'surface': {
      const { canvas, hasAlpha } = data;
      const viewer = createSurfaceViewer({ canvas, hasAlpha, onBehind: () => serveSoon(viewer) });
      // The driver of the graphics card has restarted. A picture that stands still would not be drawn again.
      canvas.addEventListener('contextrestored', () => serveSoon(viewer));
      return surfaces.set(data.id, viewer);
    }
    case 'shape': {
      const surface = surfaces.get(data.id);
      surface?.reshape(data.shape);
      return surface && serveSoon(surface);
    }
    case 'leave':
      for (const viewers of [compositors, surfaces]) {
        viewers.get(data.id)?.close();
        viewers.delete(data.id);
      }
      return;
    case 'pixels':
      pixelRequests.set(data.id, data.size);
      return serve();
    case 'person':
      return person.connect(data.port);
    case 'end':
      return end();
  }
};
tell({ kind: 'ready' });
showLife();
