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
  /** The scene that is measured. */
  sceneId: string;
  /** Vero shows it. Before the first TAKE the clock measures a rehearsal on Preview. */
  isTaken: boolean;
  stopwatch: Stopwatch;
  /** When the broadcast went on air, on the stopwatch's clock, also while it is recovered. */
  showSince: number | null;
  /** The show moves on by itself when a planned time is over. */
  isAuto: boolean;
};

type Given = {
  store: Store<StudioState>;
  onAir: Store<OnAir>;
  previews: Pick<CanvasPreviews, 'store' | 'isInteracting'>;
  page: EventTarget;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
  setActiveScene: CanvasActions['setActiveScene'];
  takeProgram: Program['actions']['takeProgram'];
  runAfter: RunAfter;
};

/** The first scene follows the last one. There is none after the only one. */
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

/** Measures the scene that the audience sees, whichever panels are shown, and moves the show on when that is wanted. */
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
  const hand = createRestingHand({ previews, page });
  let cancelChange = () => {};
  /**
   * The planned time that is over. A scene that is added behind the last one after that must not go on air at once, nor
   * may the next one when "Auto" is switched on, or the time entered, only then.
   */
  let endedSec: number | undefined;

  const moveOnTo = ({ id, composition }: StudioState['scenes'][number]) => {
    const state = store.getState();
    const isRehearsal = !clock.getState().isTaken;
    const isEmpty = showsNothing(id === state.activeScene ? state : composition);
    // The audience keeps its picture rather than see an empty one.
    if (!isRehearsal && isEmpty && !showsNothing(onAir.getState().composition)) return;
    setActiveScene(id);
    if (isRehearsal) return;
    // After Vero Mode, which may have taken it already.
    queueMicrotask(() => {
      const { activeScene, veroSyncTransition } = store.getState();
      if (activeScene === id && onAir.getState().sceneId !== id) takeProgram(veroSyncTransition);
    });
  };
  const plannedSecIn = (scenes: StudioState['scenes']) =>
    scenes.find(({ id }) => id === clock.getState().sceneId)?.durationSec;
  /** The operator moves on from a scene that was over its time before anything was to happen then. */
  const leaveOverdue = () => {
    const plannedSec = plannedSecIn(store.getState().scenes);
    const elapsedMs = stopwatchElapsed(clock.getState().stopwatch, performance.now());
    endedSec = plannedSec && elapsedMs >= plannedSec * 1000 ? plannedSec : undefined;
  };
  /** The moment at which the planned time is over; the last scene runs on. */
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
  /** Each attempt of a recovery has a start of its own; the show has one. */
  const followShow = () => {
    const state = store.getState();
    const { showSince } = clock.getState();
    if (!isBroadcasting(state)) {
      if (showSince === null) return;
      // With it ends every change that it would bring about while the next show is prepared.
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
    /** Each window counts from its own opening, so this must be asked and not worked out there. */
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
    /** As the clock of another page was so long ago. */
    goOn: ({ sceneMs, isRunning, showMs }: Moment['clock'], agoMs: number) => {
      const now = performance.now();
      patch(clock, {
        showSince: showMs === null ? null : now - agoMs - showMs,
        stopwatch: isRunning ? { baseMs: sceneMs + agoMs, runningSince: now } : { baseMs: sceneMs, runningSince: null },
      });
      // A time that ended meanwhile brings the next scene now.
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
          // It then holds until the Studio closes.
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
