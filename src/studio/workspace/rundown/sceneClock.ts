import type { RunAfter } from '../../../exactTimer';
import { createStore, patch, type Store, watch, watchFields } from '../../../store';
import type { Moment } from '../../broadcast';
import type { Media } from '../../media';
import { createRestingHand, type OnAir, type Program, showsNothing } from '../../program';
import { createArea, isCanvasOnVero, type StudioState, wasLostForGood, watchShowStart } from '../../runtime';
import { type CanvasActions, type CanvasPreviews, canvasOfScene, sceneFollowing } from '../../scenes';
import {
  isStopwatchRunning,
  pauseStopwatch,
  restartStopwatch,
  type Stopwatch,
  stoppedStopwatch,
  stopwatchElapsed,
  toggleStopwatch,
} from './stopwatch';

const AUTO_KEY = 'varnelo:rundown-auto:v1';
/** A film whose length differs from the planned time by a larger part does not end with its scene. */
const FILM_FITS_WITHIN = 0.1;

export type SceneClockState = {
  /** The scene whose time is measured. */
  sceneId: string;
  /** Whether it is on Vero. Before the first TAKE, the clock measures a rehearsal on Preview. */
  isTaken: boolean;
  stopwatch: Stopwatch;
  /** When the show began, in `performance.now()`. It stays during a recovery. */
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
  takeScene: Program['takeScene'];
  filmsOnVero: Media['filmsOnVero'];
  /** What is prepared may then be meant for the people in the room alone. */
  isRoomClosed: () => boolean;
  /** This page continues a show that has begun on one that has died. */
  hasBegun: boolean;
  runAfter: RunAfter;
};

const readAuto = (storage: Given['storage']): boolean => {
  try {
    return storage.getItem(AUTO_KEY) === '1';
  } catch {
    return false;
  }
};

/** The audience gets the show, or would get it if the line were there. */
const isShowOn = (state: StudioState): boolean =>
  state.isVero || state.recoveryBanner?.phase === 'recovering' || wasLostForGood(state);

/** Measures the time of the scene on Vero, even if no panel shows it, and starts the next scene if "Auto" is on. */
export const createSceneClock = ({ store, onAir, previews, page, storage, runAfter, ...given }: Given) => {
  const { setActiveScene, takeProgram, takeScene } = given;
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

  const moveOnTo = (id: string) => {
    const state = store.getState();
    const next = canvasOfScene(state, id);
    if (!next) return;
    const { isTaken, sceneId } = clock.getState();
    const isRehearsal = !isTaken;
    // Viewers keep their picture if the next scene is empty.
    const isEmpty = showsNothing(next) && !showsNothing(onAir.getState().composition);
    if (!isRehearsal && (isEmpty || given.isRoomClosed())) return;
    const isPreparingAnother = !isCanvasOnVero(state) && ![sceneId, id].includes(state.activeScene);
    if (!isRehearsal && isPreparingAnother) return takeScene(id, state.veroSyncTransition);
    setActiveScene(id);
    if (isRehearsal) return;
    // Runs after Vero Mode, which may have taken the scene already.
    queueMicrotask(() => {
      const { activeScene, veroSyncTransition } = store.getState();
      if (activeScene === id && onAir.getState().sceneId !== id) takeProgram(veroSyncTransition);
    });
  };
  const nextIn = (scenes: StudioState['scenes']) => sceneFollowing(scenes, clock.getState().sceneId);
  const plannedSecIn = (scenes: StudioState['scenes']) =>
    scenes.find(({ id }) => id === clock.getState().sceneId)?.durationSec;
  /** If the current scene is already over its time, the next one must not start by itself. */
  const leaveOverdue = () => {
    const plannedSec = plannedSecIn(store.getState().scenes);
    const elapsedMs = stopwatchElapsed(clock.getState().stopwatch, performance.now());
    endedSec = plannedSec && elapsedMs >= plannedSec * 1000 ? plannedSec : undefined;
  };
  /** Plans the start of the next scene for the end of the planned time. */
  const plan = () => {
    cancelChange();
    hand.cancel();
    const { stopwatch, isAuto } = clock.getState();
    const { scenes } = store.getState();
    const durationSec = plannedSecIn(scenes);
    const next = nextIn(scenes);
    if (!isAuto || !isStopwatchRunning(stopwatch) || !durationSec || durationSec === endedSec) return;
    const end = () => {
      endedSec = durationSec;
      if (next) moveOnTo(next.id);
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
  /** GO VERO was pressed, and nobody has received the new show yet. */
  let isNewShow = false;
  /** The end of the show has stopped the clock. "Restart Broadcast" continues it. */
  let isInterrupted = false;
  /**
   * A countdown that was taken before GO VERO goes on. The scene's time then counts from the start of that film, so that
   * "Auto" moves on when it ends.
   */
  const playedBeforeSec = (): number => {
    const plannedSec = plannedSecIn(store.getState().scenes) ?? 0;
    const fits = (lengthSec: number) => Math.abs(lengthSec - plannedSec) < plannedSec * FILM_FITS_WITHIN;
    const countdowns = given
      .filmsOnVero()
      .filter(({ playedSec, lengthSec }) => playedSec < plannedSec && fits(lengthSec));
    return Math.max(0, ...countdowns.map(({ playedSec }) => playedSec));
  };
  const beginShow = () => {
    isNewShow = false;
    const now = performance.now();
    patch(clock, { showSince: now, stopwatch: { baseMs: playedBeforeSec() * 1000, runningSince: now } });
  };
  const followShow = (isOn: boolean) => {
    const { stopwatch, showSince } = clock.getState();
    if (!isOn) {
      isInterrupted = isStopwatchRunning(stopwatch);
      // No scene starts by itself while the next show is prepared.
      change(pauseStopwatch);
      patch(clock, { showSince: null });
    } else if (!isNewShow) {
      patch(clock, { showSince: showSince ?? performance.now() });
      if (isInterrupted && !isStopwatchRunning(stopwatch)) change(toggleStopwatch);
    }
  };

  const stops = [
    watch(onAir, ({ sceneId }) => sceneId, followScene),
    watch(store, (state) => state.activeScene, followScene),
    watch(store, isShowOn, followShow),
    watchShowStart(
      store,
      {
        onPress: () => {
          isNewShow = true;
        },
        onStart: beginShow,
      },
      given.hasBegun,
    ),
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
    /** Why "Auto" does not start the next scene. If that is due: which one it is, and what brings it on Vero. */
    waitingWords: (): string | undefined => {
      const { isAuto, isTaken, stopwatch } = clock.getState();
      const { scenes, activeScene } = store.getState();
      const next = isAuto ? nextIn(scenes) : undefined;
      if (!next) return undefined;
      if (!plannedSecIn(scenes)) return 'No time set for “Auto”';
      const isDue = isTaken && isStopwatchRunning(stopwatch) && endedSec !== undefined;
      // TAKE would bring what is on Preview.
      return isDue ? `“${next.name}” waits for ${next.id === activeScene ? 'TAKE' : 'you to open it'}` : undefined;
    },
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
      // If the planned time ended meanwhile, the next scene starts now. One that was over its time before stays.
      const plannedSec = plannedSecIn(store.getState().scenes);
      endedSec = plannedSec && sceneMs >= plannedSec * 1000 ? plannedSec : undefined;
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
