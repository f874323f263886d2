import type { RunAfter } from '../../../exactTimer';
import { createStore, patch, type Store, watch, watchFields } from '../../../store';
import type { Moment } from '../../broadcast';
import { createRestingHand, type OnAir, type Program, showsNothing } from '../../program';
import { createArea, isBroadcasting, type StudioState } from '../../runtime';
import type { CanvasActions, CanvasPreviews } from '../../scenes';
import {
  isStopwatchRunning,
  pauseStopwatch,
  restartStopwatch,
  type Stopwatch,
  startStopwatch,
  stoppedStopwatch,
  stopwatchElapsed,
  toggleStopwatch,
} from './stopwatch';

const AUTO_KEY = 'varnelo:rundown-auto:v1';

export type SceneClockState = {
  /** The scene whose time is measured. */
  sceneId: string;
  /** Whether it is on Vero. Before the first TAKE, the clock measures a rehearsal on Preview. */
  isTaken: boolean;
  stopwatch: Stopwatch;
  /** When the broadcast went on air, in `performance.now()`. It stays during a recovery. */
  showSince: number | null;
  /** Whether the next scene starts by itself after the planned time. */
  isAuto: boolean;
};

type Given = {
  store: Store<StudioState>;
  onAir: Store<OnAir>;
  previews: Pick<CanvasPreviews, 'store' | 'isInteracting'>;
  /** A text that is being written goes on air only once it is complete. */
  isEditingText: () => boolean;
  page: EventTarget;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
  setActiveScene: CanvasActions['setActiveScene'];
  takeProgram: Program['actions']['takeProgram'];
  runAfter: RunAfter;
};

/** The scene after this one. The last one is followed by the first; a single scene has no next one. */
export const nextSceneOf = <Scene extends { id: string }>(scenes: readonly Scene[], id: string): Scene | undefined => {
  const next = scenes[(scenes.findIndex((scene) => scene.id === id) + 1) % scenes.length];
  return next?.id === id ? undefined : next;
};

const readAuto = (storage: Given['storage']): boolean => {
  try {
    return storage.getItem(AUTO_KEY) === '1';
  } catch {
    return false;
  }
};

/** Measures the time of the scene on Vero, even if no panel shows it, and starts the next scene if "Auto" is on. */
export const createSceneClock = ({ store, onAir, previews, page, storage, runAfter, ...given }: Given) => {
  const { setActiveScene, takeProgram } = given;
  const measured = () => {
    const { sceneId } = onAir.getState();
    return { sceneId: sceneId || store.getState().activeScene, isTaken: sceneId !== '' };
  };
  const clock = createStore<SceneClockState>({
    ...measured(),
    stopwatch: stoppedStopwatch(),
    showSince: null,
    isAuto: readAuto(storage),
  });
  const change = (operation: (stopwatch: Stopwatch, now: number) => Stopwatch) =>
    patch(clock, { stopwatch: operation(clock.getState().stopwatch, performance.now()) });
  const hand = createRestingHand({ previews, page, isEditingText: given.isEditingText });
  let cancelChange = () => {};
  /**
   * The planned time that has already ended. It keeps the next scene from starting late: when a scene is added after
   * the last one, "Auto" is switched on, or a time is entered.
   */
  let endedSec: number | undefined;

  const moveOnTo = ({ id, composition }: StudioState['scenes'][number]) => {
    const state = store.getState();
    const isRehearsal = !clock.getState().isTaken;
    const isEmpty = showsNothing(id === state.activeScene ? state : composition);
    // Viewers keep their picture if the next scene is empty.
    if (!isRehearsal && isEmpty && !showsNothing(onAir.getState().composition)) return;
    setActiveScene(id);
    if (isRehearsal) return;
    // Runs after Vero Mode, which may have taken the scene already.
    queueMicrotask(() => {
      const { activeScene, veroSyncTransition } = store.getState();
      if (activeScene === id && onAir.getState().sceneId !== id) takeProgram(veroSyncTransition);
    });
  };
  const plannedSecIn = (scenes: StudioState['scenes']) =>
    scenes.find(({ id }) => id === clock.getState().sceneId)?.durationSec;
  /** If the current scene is already over its time, the next one must not start by itself. */
  const leaveOverdue = () => {
    const plannedSec = plannedSecIn(store.getState().scenes);
    const elapsedMs = stopwatchElapsed(clock.getState().stopwatch, performance.now());
    endedSec = plannedSec && elapsedMs >= plannedSec * 1000 ? plannedSec : undefined;
  };
  /** Plans the start of the next scene for the end of the planned time. After the last scene nothing follows. */
  const plan = () => {
    cancelChange();
    hand.cancel();
    const { sceneId, stopwatch, isAuto } = clock.getState();
    const { scenes } = store.getState();
    const durationSec = plannedSecIn(scenes);
    const next = scenes[scenes.findIndex(({ id }) => id === sceneId) + 1];
    if (!isAuto || !isStopwatchRunning(stopwatch) || !durationSec || durationSec === endedSec) return;
    const end = () => {
      endedSec = durationSec;
      if (next) moveOnTo(next);
    };
    const leftMs = durationSec * 1000 - stopwatchElapsed(stopwatch, performance.now());
    cancelChange = runAfter(Math.max(0, leftMs), () => hand.whenResting(end));
  };
  const planAnew = () => {
    leaveOverdue();
    plan();
  };

  const followScene = () => {
    const { sceneId, isTaken } = measured();
    const before = clock.getState();
    if (sceneId === before.sceneId && isTaken === before.isTaken) return;
    patch(clock, { sceneId, isTaken, stopwatch: restartStopwatch(before.stopwatch, performance.now()) });
  };
  /** Follows the start and end of the show. Attempts of a recovery do not count as new shows. */
  const followShow = () => {
    const state = store.getState();
    const { showSince } = clock.getState();
    if (!isBroadcasting(state)) {
      if (showSince === null) return;
      // Stops the clock, so that no scene starts by itself while the next show is prepared.
      change(pauseStopwatch);
      patch(clock, { showSince: null });
    } else if (showSince === null && state.isVero && state.veroStartedAt !== null) {
      const since = performance.now() - Math.max(0, Date.now() - state.veroStartedAt);
      patch(clock, { showSince: since, stopwatch: startStopwatch(since) });
    }
  };

  const stops = [
    watch(onAir, ({ sceneId }) => sceneId, followScene),
    watch(store, (state) => state.activeScene, followScene),
    watch(store, (state) => isBroadcasting(state) && state.veroStartedAt, followShow),
    watch(
      store,
      (state) => state.scenes,
      (scenes, before) => {
        if (plannedSecIn(scenes) === plannedSecIn(before)) plan();
        else planAnew();
      },
    ),
    watchFields(clock, ['sceneId', 'stopwatch', 'isAuto'], planAnew),
  ];
  plan();

  const showMs = () => {
    const { showSince } = clock.getState();
    return showSince === null ? null : performance.now() - showSince;
  };

  return {
    state: clock,
    /** Other windows must call this, since `performance.now()` differs between windows. */
    showMs,
    elapsedMs: () => stopwatchElapsed(clock.getState().stopwatch, performance.now()),
    moment: (): Moment['clock'] => {
      const { stopwatch } = clock.getState();
      return {
        sceneMs: stopwatchElapsed(stopwatch, performance.now()),
        isRunning: isStopwatchRunning(stopwatch),
        showMs: showMs(),
      };
    },
    /** Continues the clock of another page from `agoMs` ago. */
    goOn: ({ sceneMs, isRunning, showMs }: Moment['clock'], agoMs: number) => {
      const now = performance.now();
      patch(clock, {
        showSince: showMs === null ? null : now - agoMs - showMs,
        stopwatch: isRunning ? { baseMs: sceneMs + agoMs, runningSince: now } : { baseMs: sceneMs, runningSince: null },
      });
      // If the planned time ended meanwhile, the next scene starts now.
      endedSec = undefined;
      plan();
    },
    actions: {
      toggleSceneClock: () => change(toggleStopwatch),
      resetSceneClock: () => change(restartStopwatch),
      setRundownAuto: (isAuto: boolean) => {
        patch(clock, { isAuto });
        try {
          storage.setItem(AUTO_KEY, isAuto ? '1' : '0');
        } catch {
          // It then lasts until the Studio closes.
        }
      },
    },
    dispose: () => {
      for (const stop of stops) stop();
      cancelChange();
      hand.dispose();
    },
  };
};
export type SceneClock = ReturnType<typeof createSceneClock>;
export const useSceneClock = createArea<SceneClock>('sceneClock');
