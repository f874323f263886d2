import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { answerFileDialogs } from '../harness/fileDialogs';
import { runtimeOf, type StudioInPage, take } from '../harness/program';
import { startRecording } from '../harness/recording';
import { startSignedIn } from '../harness/signedIn';
import { addPicture, addText, paintPicture } from '../harness/sources';
import { eventually, test } from '../harness/studio';
import { openStudioWindow } from '../harness/windows';
import { measureFfmpeg, type Scene } from './ffmpegProgram';
import { frameFigures, megabytesOf, percentile, processorSeconds } from './figures';

const seconds = Number(process.env.BENCH_SECONDS ?? 20);
const FFMPEG_SECONDS = 10;
/** Until the encoders have started and two fades have been through. */
const WARM_UP_MS = 9000;

const SCENE: Omit<Scene, 'picture'> = {
  cameras: [
    [
      { x: 620, y: 20, w: 320, h: 180 },
      { x: 620, y: 220, w: 320, h: 180 },
    ],
    [
      { x: 20, y: 100, w: 640, h: 360 },
      { x: 684, y: 100, w: 256, h: 144 },
    ],
  ],
  title: 'Harbour Nights',
};
const PICTURE = { x: 20, y: 20, w: 192, h: 108 };

type PageFigures = Record<'arrivals' | 'pageDelays' | 'drawTimes', number[]> &
  Record<'publishedFps' | 'publishedLines', number>;
type Measured = typeof window & { peers: RTCPeerConnection[]; figures?: Promise<PageFigures> };

/** Runs in the page: the publisher keeps its connection to itself. */
const notePeers = () => {
  const peers: RTCPeerConnection[] = [];
  (window as Measured).peers = peers;
  window.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      peers.push(this);
    }
  };
};

/**
 * Runs in the page. The screen is shared when the driver has left: of a request that began under its eyes the browser
 * reports every packet for good, which costs half a core. Preview always holds the other arrangement, as before a TAKE.
 */
const shareAndFade = ({ store, actions }: StudioInPage, arrangements: Scene['cameras']) => {
  let turn = 0;
  const next = () => {
    actions.takeProgram('fade');
    const boxes = arrangements[turn++ % 2] ?? [];
    for (const [index, { id }] of store.getState().cameraSources.entries())
      actions.updateCameraBoxById(id, boxes[index] ?? {});
  };
  setTimeout(async () => {
    await actions.openScreenSourcePicker();
    await actions.startScreenShare(store.getState().screenSources[0]?.id ?? '');
    store.update((state) => ({ ...state, layerOrder: [] }));
    next();
    next();
    setInterval(next, 5000);
  }, 1000);
};

/** Runs in the page. Frames are timed in a worker, so that a late page does not pass for a late frame. */
const measureInPage = ({ program }: StudioInPage, given: { fps: number; seconds: number; afterMs: number }) => {
  const measure = async (): Promise<PageFigures> => {
    const view = program.createProgramRenderer({ width: 1920, height: 1080, fps: given.fps });
    const frames = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 8 }).readable;
    const timing = `const arrivals = [];
    onmessage = async ({ data }) => {
      if (!data) return postMessage(arrivals);
      for await (const frame of data) { arrivals.push(performance.now()); frame.close(); }
    };`;
    const worker = new Worker(URL.createObjectURL(new Blob([timing])));
    worker.postMessage(frames, [frames]);

    const published = async () => {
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
      pageDelays.push(performance.now() - due);
      drawTimes.push(view.getMetrics().drawMs);
    }
    const after = await published();
    worker.postMessage(undefined);
    const { data: arrivals } = await new Promise<MessageEvent<number[]>>((done) =>
      worker.addEventListener('message', done),
    );
    const publishedFps = ((after.framesEncoded - before.framesEncoded) * 1000) / (after.timestamp - before.timestamp);
    return { arrivals, pageDelays, drawTimes, publishedFps, publishedLines: after.frameHeight as number };
  };
  (window as Measured).figures = new Promise((later) => setTimeout(later, given.afterMs)).then(measure);
};

test.for([30, 60])('1080p%i', async (fps, { computer }) => {
  const [othersLoad] = loadavg();
  const dialogs = answerFileDialogs(computer);
  const { page, studio } = await startSignedIn(computer, { ...fakeCameras(2), env: dialogs.env });
  const runtime = await runtimeOf(page);
  const picture = { ...PICTURE, file: paintPicture(computer, 'logo.png') };
  await runtime.evaluate(({ actions }, rate) => actions.updateQuality({ resolution: '1920x1080', fps: rate }), fps);
  await addCamera(page, 0);
  await addCamera(page, 1);
  await addPicture(page, dialogs, picture.file);
  await runtime.evaluate(
    ({ store, actions }, box) => actions.updateImageLayer(store.getState().imageLayers[0]?.id ?? '', box),
    PICTURE,
  );
  await addText(page, SCENE.title);
  await take(page);

  await page.evaluate(notePeers);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  await startRecording(page);
  await eventually(() => runtime.evaluate(({ store }) => store.getState().replayAvailable));
  await openStudioWindow(page, 'program');
  await runtime.evaluate(shareAndFade, SCENE.cameras);
  await runtime.evaluate(measureInPage, { fps, seconds, afterMs: WARM_UP_MS });
  // A driver that is attached gets a copy of every message on the page's sockets.
  await page.context().browser()?.close();
  await sleep(WARM_UP_MS);

  const ids = computer.processes().map(({ id }) => id);
  const before = { used: processorSeconds(ids), megabytes: megabytesOf(ids) };
  await sleep(seconds * 1000);
  const after = { used: processorSeconds(ids), megabytes: megabytesOf(ids) };
  await sleep(1000);
  const pages = (await studio.page()).context().pages();
  const results = await Promise.all(pages.map((one) => one.evaluate(() => (window as Measured).figures)));
  const measured = results.find(Boolean);
  if (!measured) throw new Error('The page has lost its measurement.');
  const ours = {
    ...frameFigures(measured.arrivals),
    'published, frames a second': measured.publishedFps,
    'published, lines': measured.publishedLines,
    'composing a frame, median, ms': percentile(measured.drawTimes, 0.5),
    'page thread late, 99th percentile, ms': percentile(measured.pageDelays, 0.99),
    'page thread late, at worst, ms': percentile(measured.pageDelays, 1),
    'processor time, cores': (after.used - before.used) / seconds,
    'memory at the start, MB': before.megabytes,
    'memory at the end, MB': after.megabytes,
  };
  studio.host.kill('SIGKILL');
  await studio.ended;

  const theirs: Record<string, number> = await measureFfmpeg(
    { ...SCENE, picture },
    computer.display.name,
    fps,
    FFMPEG_SECONDS,
  );
  const column = (value?: number) => (value?.toFixed(1) ?? '').padStart(9);
  console.info(
    [
      `${`1080p${fps}, ${seconds} s, load before: ${othersLoad?.toFixed(1)}`.padEnd(40)}   Studio   FFmpeg`,
      ...Object.entries(ours).map(([name, value]) => `${name.padEnd(40)}${column(value)}${column(theirs[name])}`),
    ].join('\n'),
  );
});
