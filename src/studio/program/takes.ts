import { patch, type Store, watch, watchFields } from '../../store';
import {
  COMPOSITION_FIELDS,
  type Composition,
  cloneComposition,
  emptyComposition,
  turnComposition,
} from '../composition';
import { buildProgramLayers } from '../drawing';
import type { StudioState } from '../runtime';
import { openedScene, waitingScenes } from '../scenes';
import { isGuestLayer, leftOnVero, newToVero } from './newToVero';
import { clampFadeMs, createProgramTakeModel, type Taken, type TransitionKind } from './takeModel';
import type { TakeTrace } from './takeTrace';

/**
 * The compositor reports when a TAKE is over. While nobody watches the program no compositor runs, and a timer decides.
 */
const SETTLES_UNSEEN_MS = 1500;

const MODE_NAMES = { studio: 'two-screen (Preview/Vero)', single: 'one-screen (live edits)' };

const editOf = (state: StudioState): Taken => ({ composition: cloneComposition(state), sceneId: state.activeScene });
const nothingOf = (state: StudioState): Taken => ({ composition: emptyComposition(state), sceneId: '' });

/** Turns what was taken from a scene into the format of the canvas. Its layers go where that scene has them there. */
const turnedLike =
  (state: StudioState, sceneId: string) =>
  (taken: Composition): Composition => {
    const waiting = waitingScenes(state).find(({ id }) => id === sceneId);
    return turnComposition(taken, waiting?.aspectLayouts ?? state.aspectLayouts, state.orientation).composition;
  };

/** Nothing to see and nothing to hear: music alone is a scene, too. The chat, which stands in every scene, is not. */
export const showsNothing = (composition: Composition): boolean =>
  buildProgramLayers(composition).every((layer) => layer.type === 'overlay' && layer.overlayKey === 'chatBox') &&
  !composition.mediaSources.some(({ visible, enabled }) => visible === true && enabled !== false);

type Given = {
  store: Store<StudioState>;
  /** What the previous page had on air. */
  takenOver?: Taken;
  /** True while somebody watches the program. */
  isSeen: () => boolean;
  trace: TakeTrace['trace'];
  addLog: (line: string) => void;
};

/** Brings Preview to Vero: by TAKE on two screens, with every edit on one. */
export const createTakes = ({ store, takenOver, isSeen, trace, addLog }: Given) => {
  const isSingle = () => store.getState().studioScreenMode === 'single';
  const model = createProgramTakeModel((isSingle() ? editOf : nothingOf)(store.getState()));
  let unseenEnd: ReturnType<typeof setTimeout> | undefined;
  /** The newest scene, until the operator leaves it. */
  let newSceneId: string | undefined;

  /** By itself, a new scene goes on air only with its first layer. Until then, the audience keeps the old picture. */
  const isStillBlank = (state: StudioState): boolean => {
    const { composition, sceneId } = model.onAir.getState();
    const isNew = state.activeScene === newSceneId && sceneId !== newSceneId;
    return isNew && showsNothing(state) && !showsNothing(composition);
  };

  /**
   * Ends a TAKE if nobody watches. Otherwise the old scene may still be in the picture, because the new one waits for a
   * slow source, so only the compositor may end the TAKE.
   */
  const settleUnseen = (number: number, afterMs: number) => {
    clearTimeout(unseenEnd);
    unseenEnd = setTimeout(() => {
      if (!isSeen()) model.settle(number);
      else if (model.onAir.getState().outgoing.length > 0) settleUnseen(number, SETTLES_UNSEEN_MS);
    }, afterMs);
  };

  const replaceProgram = (taken: Taken, kind: TransitionKind, durationMs: number, nowMs: number) => {
    model.take(taken, kind, durationMs, nowMs);
    settleUnseen(model.onAir.getState().transition.number, durationMs + SETTLES_UNSEEN_MS);
    store.update((state) => ({ ...state, programTakeEpoch: state.programTakeEpoch + 1 }));
  };
  /** When another production comes onto the canvas, Vero shows what that production last had on air. */
  const changeProduction = (state: StudioState, { setAside }: StudioState) => {
    newSceneId = undefined;
    const taken = setAside?.onAir ?? (isSingle() ? editOf : nothingOf)(state);
    replaceProgram(taken, 'cut', 0, performance.now());
    // There has been no TAKE yet, so guests keep seeing Preview.
    if (!isSingle() && taken.sceneId === '' && showsNothing(taken.composition)) patch(store, { programTakeEpoch: 0 });
  };
  if (takenOver && !isSingle()) replaceProgram(takenOver, 'cut', 0, performance.now());
  const seedProgram = (taken = editOf(store.getState())) => replaceProgram(taken, 'cut', 0, performance.now());

  const learn = () => {
    const state = store.getState();
    const { isVero, isRecordingLocal, activeScene, takesLearned } = state;
    if (!isVero && !isRecordingLocal) return;
    const { composition, sceneId } = model.onAir.getState();
    const added = newToVero(state, composition);
    // Another scene replaces everything, which teaches nothing about a single layer.
    const left = activeScene === sceneId ? leftOnVero(state, composition) : [];
    if (added.length === 0 && left.length === 0) return;
    patch(store, {
      takesLearned: {
        sources: takesLearned.sources + (added.length > 0 ? 1 : 0),
        guests: takesLearned.guests + (added.some(isGuestLayer) ? 1 : 0),
        removals: takesLearned.removals + (left.length > 0 ? 1 : 0),
      },
    });
  };

  const performTake = (kind: TransitionKind, isSilent: boolean, state = store.getState()) => {
    if (isSingle()) return;
    const taken = editOf(state);
    const isOnPreview = taken.sceneId === store.getState().activeScene;
    const leaving = model.onAir.getState().composition;
    const durationMs = kind === 'fade' ? Math.max(0, Math.round(state.fadeSeconds * 1000)) : 0;
    const nowMs = performance.now();
    replaceProgram(taken, kind, durationMs, nowMs);
    trace({ incoming: taken.composition, leaving, nowMs, isSilent });
    if (isSilent) return;
    addLog(
      `[live] TAKE (${kind}) - ${isOnPreview ? 'Preview' : 'next scene'} composition committed to Vero${kind === 'fade' ? ` over ${durationMs}ms` : ''}.`,
    );
  };

  const stops = [
    watch(
      store,
      (state) => state,
      (state, before) => {
        const { activeScene } = state;
        if (state.system !== before.system) return changeProduction(state, before);
        // Loading a preset can change the mode, too.
        if (state.studioScreenMode !== before.studioScreenMode)
          seedProgram(isStillBlank(state) ? model.onAir.getState() : editOf(state));
        if (activeScene === before.activeScene) return;
        newSceneId = before.scenes.some(({ id }) => id === activeScene) ? undefined : activeScene;
      },
    ),
    watchFields(store, [...COMPOSITION_FIELDS, 'activeScene'], (state) => {
      const { composition, sceneId } = model.onAir.getState();
      if (isSingle()) {
        if (isStillBlank(state)) return;
        // The sources of the previous scene must keep running until this one is in the picture.
        if (state.activeScene !== sceneId) seedProgram();
        else model.follow(editOf(state));
      } else if (composition.orientation !== state.orientation) {
        // The format is that of the output, too, and it changes only while nothing goes out.
        model.change(turnedLike(state, sceneId));
      }
    }),
  ];

  return {
    onAir: model.onAir,
    settle: model.settle,
    change: model.change,
    takeOffAir: model.takeOffAir,
    takeSilently: (kind: TransitionKind) => {
      if (!isStillBlank(store.getState())) performTake(kind, true);
    },
    /** Takes a scene that is not on Preview, where the operator may be preparing another one. */
    takeScene: (id: string, kind: TransitionKind) => performTake(kind, false, openedScene(store.getState(), id)),
    actions: {
      /** `isOwnKey`: the operator thought of it, and was not told to press TAKE. */
      takeProgram: (kind: TransitionKind = 'cut', isOwnKey = false) => {
        if (isOwnKey) learn();
        performTake(kind, false);
      },
      setStudioScreenMode: (mode: StudioState['studioScreenMode']) => {
        const { studioScreenMode, system } = store.getState();
        // A webinar is edited as its audience sees it.
        if (mode === studioScreenMode || system === 'varbinar') return;
        patch(store, { studioScreenMode: mode });
        addLog(`[live] mode → ${MODE_NAMES[mode]}`);
      },
      setVeroSync: (veroSync: boolean) => patch(store, { veroSync }),
      setVeroSyncTransition: (veroSyncTransition: TransitionKind) => patch(store, { veroSyncTransition }),
      setFadeSeconds: (seconds: number) => {
        if (Number.isFinite(seconds) && seconds > 0) patch(store, { fadeSeconds: clampFadeMs(seconds * 1000) / 1000 });
      },
    },
    dispose: () => {
      for (const stop of stops) stop();
      clearTimeout(unseenEnd);
    },
  };
};
