import { readFileSync } from 'node:fs';
import type { JSHandle, Page, Worker } from 'playwright-core';
import type { Store } from '../../src/store';
import type { Capture } from '../../src/studio/capture';
import type { Feeds } from '../../src/studio/feeds';
import type { Guests } from '../../src/studio/guests';
import type { Media } from '../../src/studio/media';
import type { Program } from '../../src/studio/program';
import type { Recording } from '../../src/studio/recording/createRecording';
import type { StudioRuntime, StudioState } from '../../src/studio/runtime';
import type { CanvasActions } from '../../src/studio/scenes';
import type { Sound } from '../../src/studio/sound';
import type { Support } from '../../src/studio/support/createSupport';
import type { Teleprompter } from '../../src/studio/teleprompter/createTeleprompter';
import type { WebOverlays } from '../../src/studio/webOverlays';
import type { StudioWindows } from '../../src/studio/workspace/windows/studioWindows';
import type { LogLine } from '../../src/ui';
import { type Computer, eventually } from './studio';

type Fiber = { return?: Fiber; memoizedProps?: { runtime?: StudioRuntime } };

/** The state and the services of a running Studio, for functions that run in its page. */
export type StudioInPage = {
  store: Store<StudioState>;
  addLog: (line: string) => void;
  logs: { lines: Store<readonly LogLine[]> };
  feeds: Feeds;
  media: Media;
  program: Program;
  recording: Recording;
  sound: Sound;
  teleprompter: Teleprompter;
  studioWindows: StudioWindows;
  support: Support;
  /** The actions of all areas. */
  actions: CanvasActions &
    Capture['actions'] &
    Media['actions'] &
    Sound['actions'] &
    Program['actions'] &
    StudioWindows['actions'] &
    WebOverlays['actions'] &
    Guests['actions'] &
    Support['actions'];
};

/** For functions that have no control yet. The page does not publish them, so they are read from React. */
export const runtimeOf = (page: Page): Promise<JSHandle<StudioInPage>> =>
  page.locator('.app').evaluateHandle((app) => {
    let fiber = Object.entries(app).find(([name]) => name.startsWith('__reactFiber'))?.[1] as Fiber | undefined;
    while (fiber && !fiber.memoizedProps?.runtime) fiber = fiber.return;
    const { store, services } = fiber?.memoizedProps?.runtime ?? ({ services: {} } as StudioRuntime);
    const all = Object.values(services as Record<string, { actions?: object }>);
    const actions = Object.assign({}, ...all.map((service) => service.actions));
    const { addLog } = services.logs as Pick<StudioInPage, 'addLog'>;
    return { store, addLog, ...services, actions } as unknown as StudioInPage;
  });

export const take = async (page: Page, transition: 'Cut' | 'Fade' = 'Cut'): Promise<void> => {
  const controls = page.getByRole('toolbar', { name: 'Vero transition controls' });
  await controls.getByRole('radio', { name: transition }).click();
  await controls.getByRole('button', { name: 'Take' }).click();
};

export const workersOf = (page: Page, name: string): Worker[] =>
  page.workers().filter((worker) => worker.url().includes(name));

/** Ends the only worker of that name, or hangs it, and waits until another one has replaced it. */
export const breakWorker = async (page: Page, name: string, failure = 'close()'): Promise<void> => {
  const [broken] = workersOf(page, name);
  // It may end before it answers.
  await broken?.evaluate(`setTimeout(() => { ${failure} })`).catch(() => {});
  await eventually(
    () => workersOf(page, name),
    (workers) => workers.length === 1 && workers[0] !== broken,
    30_000,
  );
};

export type Color = [red: number, green: number, blue: number];
export type SeenFrame<Name extends string> = { atMs: number } & Record<Name, Color>;

/**
 * Reads every frame of the program or the Preview as an output gets it, and notes the color at some points of the
 * design frame.
 */
export const watchProgram = async <Name extends string>(
  page: Page,
  points: Record<Name, [x: number, y: number]>,
  bus: 'program' | 'preview' = 'program',
) => {
  const places = Object.entries<number[]>(points);
  const watcher = await (await runtimeOf(page)).evaluateHandle(
    ({ program }, given) => {
      const view = program.createProgramRenderer({ width: 480, height: 270, fps: 30, bus: given.bus });
      const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 60 }).readable.getReader();
      const pixels = new Uint8Array(480 * 270 * 4);
      const frames: object[] = [];
      const colorAt = ([x = 0, y = 0]: number[]) => [...pixels.subarray(((y >> 1) * 480 + (x >> 1)) * 4).slice(0, 3)];
      const read = async () => {
        for (let next = await reader.read(); !next.done; next = await reader.read()) {
          await next.value.copyTo(pixels, { format: 'RGBA' });
          const colors = given.places.map(([name, place]) => [name, colorAt(place)]);
          frames.push({ atMs: next.value.timestamp / 1000, ...Object.fromEntries(colors) });
          next.value.close();
        }
      };
      read();
      return frames;
    },
    { bus, places },
  );

  let seen: SeenFrame<Name>[] = [];
  const fetchFrames = async () => {
    seen.push(...((await watcher.evaluate((frames) => frames.splice(0))) as SeenFrame<Name>[]));
    return seen.at(-1);
  };
  return {
    /** Waits for a matching frame, and returns all frames since the last call. */
    until: async (isRight: (frame: SeenFrame<Name>) => boolean): Promise<SeenFrame<Name>[]> => {
      await eventually(fetchFrames, (frame) => frame && isRight(frame), 30_000);
      const frames = seen;
      seen = [];
      return frames;
    },
  };
};

export type Patch = [color: string, x: number, y: number, w: number, h: number];

/** Replaces the pictures on the canvas with plain ones, the first at the bottom. */
export const showPatches = async (page: Page, ...patches: Patch[]): Promise<void> =>
  (await runtimeOf(page)).evaluate(({ store }, wanted) => {
    const imageLayers = wanted.map(([color, x, y, w, h]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
      const context = canvas.getContext('2d');
      if (context) Object.assign(context, { fillStyle: color }).fillRect(0, 0, w, h);
      return { id: `image-${color}`, name: color, url: canvas.toDataURL(), x, y, w, h, visible: true, enabled: true };
    });
    store.update((state) => ({ ...state, imageLayers, layerOrder: [] }));
  }, patches);

/** Runs in the page. Each round takes a new camera and a new picture to air, in other sizes than the round before. */
export const comeAndGo = async ({ store, actions }: StudioInPage, { from, to }: { from: number; to: number }) => {
  for (let round = from; round < to; round += 1) {
    const box = { x: 0, y: 0, w: 960 - (round % 50), h: 540 };
    const canvas = Object.assign(document.createElement('canvas'), { width: box.w, height: box.h });
    const context = canvas.getContext('2d');
    if (context) Object.assign(context, { fillStyle: `hsl(${round}, 80%, 50%)` }).fillRect(0, 0, box.w, box.h);
    const image = {
      ...box,
      id: `image-${round}`,
      name: 'Slide',
      url: canvas.toDataURL(),
      visible: true,
      enabled: true,
    };
    store.update((state) => ({ ...state, imageLayers: [image], layerOrder: [] }));

    const before = store.getState().cameraSources;
    await actions.addCamera();
    for (const { id } of before) actions.removeCamera(id);
    for (const { id } of store.getState().cameraSources)
      actions.updateCameraBoxById(id, { x: 0, y: 0, w: 900 - (round % 40) * 8, h: 500 });
    actions.takeProgram(round % 3 === 0 ? 'cut' : 'fade');
    await new Promise((later) => setTimeout(later, 600));
  }
};

/** The memory that the Studio's page and its workers do not share, including garbage. */
export const pageMegabytes = (computer: Computer): number => {
  const sizes = computer
    .processes()
    .filter(({ command }) => command.includes('--type=renderer'))
    .map(({ id }) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]) / 1024);
  return Math.round(Math.max(...sizes));
};
