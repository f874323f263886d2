import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { answerFileDialogs } from '../harness/fileDialogs';
import { runtimeOf, type StudioInPage, take } from '../harness/program';
import { startRecording } from '../harness/recording';
import { type SignedInStudio, startSignedIn } from '../harness/signedIn';
import { addPicture, addText, paintPicture } from '../harness/sources';
import { type Computer, eventually } from '../harness/studio';
import { openStudioWindow } from '../harness/windows';
import { measureFfmpeg, type Scene } from './ffmpegProgram';
import { megabytesOf, processorSeconds } from './figures';
import { figuresOf, measureInPage, namedFigures, notePeers } from './programFigures';

export const seconds = Number(process.env.BENCH_SECONDS ?? 20);
const FFMPEG_SECONDS = 10;
/** The time for the encoders to start, and for two fades. */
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

/**
 * Runs in the page. The screen is shared after the driver has left: otherwise the browser reports every packet of the
 * request to it, which costs half a core. Preview always holds the other arrangement, as before a TAKE.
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

type Options = {
  fps: number;
  /** Adds further sources to the canvas. */
  addMore?: (studio: SignedInStudio) => Promise<void>;
};

/**
 * Runs everything at once for `seconds`: two cameras, a screen, a picture and a text, published, recorded and shown in
 * a window, with a fade every five seconds. Prints the cost beside that of FFmpeg for the same picture.
 */
export const measureWholeScene = async (computer: Computer, { fps, addMore }: Options) => {
  const [othersLoad] = loadavg();
  const dialogs = answerFileDialogs(computer);
  const signedIn = await startSignedIn(computer, { ...fakeCameras(2), env: dialogs.env });
  const { page, studio } = signedIn;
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
  await addMore?.(signedIn);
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
  const ours = {
    ...namedFigures(await figuresOf(studio)),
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
};
