import { type Store, watchFields } from '../../store';
import { COMPOSITION_FIELDS } from '../composition';
import type { Notices, StudioState } from '../runtime';
import { createCanvasHistory, mergeCompositionForHistory, recordedCanvas, sameEdits } from './canvasHistory';
import { withChatAt } from './layerBoxes';

/** Edits that follow one another faster are one step. */
const SETTLED_MS = 400;

type Given = {
  store: Store<StudioState>;
  isInteracting: () => boolean;
  notices?: Pick<Notices, 'showNoticeModal'>;
};

/**
 * Records the canvas whenever it has stopped changing, no matter what changed it. Each scene and each orientation
 * starts a new history. A production that is set aside keeps its steps.
 */
export const createCanvasUndo = ({ store, isInteracting, notices }: Given) => {
  const histories = { studio: createCanvasHistory(), varbinar: createCanvasHistory() };
  let { system } = store.getState();
  let history = histories[system];
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Some layers adjust after undo or redo, such as texts that measure themselves. That belongs to the same step. */
  let hasStepped = false;

  const settle = () => {
    clearTimeout(timer);
    timer = undefined;
    const composition = recordedCanvas(store.getState());
    if (hasStepped) history.replaceCurrent(composition);
    else history.record(composition);
    hasStepped = false;
  };
  const settleLater = () => {
    clearTimeout(timer);
    // After undo or redo, do not wait for a drag: it is a step of its own, and changes the state only at its end.
    timer = setTimeout(() => (isInteracting() && !hasStepped ? settleLater() : settle()), SETTLED_MS);
  };
  const startAfresh = () => {
    clearTimeout(timer);
    timer = undefined;
    hasStepped = false;
    history.reset(recordedCanvas(store.getState()));
  };

  const followCanvas = (state: StudioState) => {
    const isOther = state.system !== system;
    system = state.system;
    history = histories[system];
    hasStepped = false;
    // The last edit before the production was set aside is a step of its own.
    if (isOther && history.current()?.orientation === state.orientation) settle();
    else startAfresh();
  };

  const endStep = () => {
    if (timer !== undefined) settle();
  };
  const step = (direction: 'undo' | 'redo') => (): boolean => {
    // The newest edit may not have been recorded yet, and must not be lost.
    endStep();
    const recorded = history[direction]();
    if (!recorded) return false;
    const before = store.getState();
    hasStepped = true;
    store.update((state) => ({
      ...withChatAt(state, recorded.overlayBoxes.chatBox),
      ...mergeCompositionForHistory(state, recorded),
    }));
    if (direction === 'undo' && sameEdits(before, store.getState())) {
      history.removeCurrent();
      notices?.showNoticeModal({
        title: 'Undo cannot take that back.',
        text: 'The next press takes back the change before it.',
        isDone: true,
      });
    }
    return true;
  };

  startAfresh();
  const endings = [
    watchFields(store, COMPOSITION_FIELDS, settleLater),
    watchFields(store, ['system', 'activeScene', 'orientation'], followCanvas),
  ];

  return {
    /** Call this when another canvas has replaced the edited one. */
    startAfresh,
    /** What follows is a new step, however soon. */
    endStep,
    /**
     * For automatic changes: they are not steps, and undo does not revert them. `isEverywhere`: the change also applies to
     * the production that is set aside.
     */
    changeHistory: (change: Parameters<typeof history.changeAll>[0], { isEverywhere = false } = {}) => {
      for (const each of isEverywhere ? Object.values(histories) : [history]) each.changeAll(change);
    },
    actions: { undoCanvas: step('undo'), redoCanvas: step('redo') },
    dispose: () => {
      clearTimeout(timer);
      for (const end of endings) end();
    },
  };
};
