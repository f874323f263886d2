/*
 * Takes the figures of a broadcast inside the page, so that no driver has to stay attached
 * meanwhile. measureInPage only sets a timer and leaves a promise on the window; figuresOf
 * collects it later, and namedFigures turns the raw lists into the printed values. notePeers has
 * to run before the page opens its connections, because the published rate is read from the newest
 * connection that it has noted.
 */
import type { StudioInPage } from '../harness/program';
import type { Studio } from '../harness/studio';
import { frameFigures, percentile } from './figures';

type PageFigures = Record<'arrivals' | 'pageDelays' | 'drawTimes', number[]> &
  Record<'publishedFps' | 'publishedLines', number>;
type Measured = typeof window & { peers: RTCPeerConnection[]; figures?: Promise<PageFigures> };

/** Runs in the page: notes its connections, because the publisher does not share its own. */
export const notePeers = () => {
  const peers: RTCPeerConnection[] = [];
  (window as Measured).peers = peers;
  window.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      peers.push(this);
    }
  };
};

/** Runs in the page. A worker times the frames, so that a busy page does not count as a late frame. */
export const measureInPage = ({ program }: StudioInPage, given: { fps: number; seconds: number; afterMs: number }) => {
  const measure = async (): Promise<PageFigures> => {
    const view = program.createProgramRenderer({ width: 1920, height: 1080, fps: given.fps });
    const frames = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 8 }).readable;
    // The first message brings the stream and an empty one asks for the result. The loop over the
    // frames awaits each of them, so the second message gets its turn while the loop is still
    // running.
    const timing = `const arrivals = [];
    onmessage = async ({ data }) => {
      if (!data) return postMessage(arrivals);
      for await (const frame of data) { arrivals.push(performance.now()); frame.close(); }
    };`;
    const worker = new Worker(URL.createObjectURL(new Blob([timing])));
    // The stream is transferred, so from here on only the worker can read it.
    worker.postMessage(frames, [frames]);

    const published = async () => {
      // Without a report on outgoing video, taking the fields apart below throws, and the whole
      // measurement is rejected.
      const reports = [...((await (window as Measured).peers.at(-1)?.getStats())?.values() ?? [])];
      const { framesEncoded, timestamp, frameHeight } = reports.find(
        (one) => one.type === 'outbound-rtp' && one.kind === 'video',
      );
      return { framesEncoded, timestamp, frameHeight };
    };
    const pageDelays: number[] = [];
    const drawTimes: number[] = [];
    const before = await published();
    for (const end = performance.now() + given.seconds * 1000; performance.now() < end; ) {
      const due = performance.now() + 10;
      await new Promise((later) => setTimeout(later, 10));
      // A timer that should fire after 10 ms and fires after 14 notes 4 ms, the time for which the
      // page's thread was busy with something else.
      pageDelays.push(performance.now() - due);
      drawTimes.push(view.getMetrics().drawMs);
    }
    const after = await published();
    // The answer arrives as a later task, so the listener added right after this is in time.
    worker.postMessage(undefined);
    const { data: arrivals } = await new Promise<MessageEvent<number[]>>((done) =>
      worker.addEventListener('message', done),
    );
    // Both counts are divided by the time between the reports themselves, in milliseconds: 300
    // frames in 10,000 ms are 30 a second.
    const publishedFps = ((after.framesEncoded - before.framesEncoded) * 1000) / (after.timestamp - before.timestamp);
    return { arrivals, pageDelays, drawTimes, publishedFps, publishedLines: after.frameHeight as number };
  };
  // The promise is stored and not returned, so the call that starts the measurement ends at once.
  (window as Measured).figures = new Promise((later) => setTimeout(later, given.afterMs)).then(measure);
};

/** Call it after the driver has left and reconnected. The page that has measured is then one of several. */
export const figuresOf = async (studio: Pick<Studio, 'page'>): Promise<PageFigures> => {
  const pages = (await studio.page()).context().pages();
  // Waits until the measurement is complete, since evaluate awaits the promise; pages that have
  // not measured give undefined.
  const results = await Promise.all(pages.map((one) => one.evaluate(() => (window as Measured).figures)));
  const measured = results.find(Boolean);
  if (!measured) throw new Error('The page has lost its measurement.');
  return measured;
};

export const namedFigures = (measured: PageFigures) => ({
  ...frameFigures(measured.arrivals),
  'published, frames a second': measured.publishedFps,
  'published, lines': measured.publishedLines,
  'composing a frame, median, ms': percentile(measured.drawTimes, 0.5),
  'page thread late, 99th percentile, ms': percentile(measured.pageDelays, 0.99),
  'page thread late, at worst, ms': percentile(measured.pageDelays, 1),
});
