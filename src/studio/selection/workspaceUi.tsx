import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { createStore, patch, useStore } from '../../store';
import { type Ask, MODAL_DIALOG } from '../../ui';

/** The production tools that open over the workspace, one at a time. */
export type OperatorSurfaceId =
  | 'broadcast-preflight'
  | 'broadcast-live-monitor'
  | 'broadcast-recovery'
  | 'operations-audio-mixer'
  | 'audio-panel'
  | 'operations-audio-recovery'
  | 'operations-chat'
  | 'operations-health'
  | 'operations-statistics'
  | 'operations-logs'
  | 'extended-recording'
  | 'extended-clips'
  | 'extended-alert-box'
  | 'extended-guest-room'
  | 'extended-audio-dsp'
  | 'extended-advanced-outputs';

/** The questions that Studio asks before something ends or is lost. */
export type Confirmation =
  | { about: 'end-vero' }
  | { about: 'source'; selectionKey: string; isCut?: boolean }
  | { about: 'scene'; sceneId: string }
  | { about: 'all-scenes' };

export type GuideFlags = { v: boolean; h: boolean; left: boolean; right: boolean; top: boolean; bottom: boolean };
export type GuideReport = Partial<GuideFlags> & Record<string, unknown>;

export type WorkspaceUiState = {
  /** The selected canvas source, as "kind:id". */
  selectedElement: string | null;
  centerGuides: GuideReport;
  /** The production tool that is open over the workspace. */
  surface: OperatorSurfaceId | null;
  confirmation: Confirmation | null;
  /** A question that another Studio window has asked for. */
  question: Parameters<Ask>[0];
};

const FLAGS = ['v', 'h', 'left', 'right', 'top', 'bottom'] as const;
const NO_GUIDES: GuideReport = { v: false, h: false };
/** A shorter drag is a click with an unsteady hand, and keeps the selection. */
const STEPS_OF_A_DRAG = 3;

/** The selection, open tool and pending question, which canvas, panels and shortcuts share. */
export const createWorkspaceUi = () => {
  const store = createStore<WorkspaceUiState>({
    selectedElement: null,
    centerGuides: NO_GUIDES,
    surface: null,
    confirmation: null,
    question: null,
  });
  let dragSteps = 0;
  let askAboutSeveral: (() => void) | undefined;
  const setSelectedElement = (selectedElement: string | null) => patch(store, { selectedElement });
  const confirm = (confirmation: Confirmation) => patch(store, { confirmation, selectedElement: null });

  return {
    store,
    setSelectedElement,
    /** Replaces the tool that is open. Closing the new one does not bring the old one back. */
    openSurface: (surface: OperatorSurfaceId) => patch(store, { surface }),
    closeSurface: () => patch(store, { surface: null }),
    requestEndVero: () => confirm({ about: 'end-vero' }),
    /** `isCut`: the source was copied just before. */
    requestRemoval: (selectionKey: string | null, isCut = false) => {
      if (askAboutSeveral && !isCut) askAboutSeveral();
      else if (selectionKey) confirm({ about: 'source', selectionKey, isCut });
    },
    /** While several rows are selected, their panel asks about all of them. Returns the function that ends this. */
    answerRemoval: (ask: () => void) => {
      askAboutSeveral = ask;
      return () => {
        askAboutSeveral = undefined;
      };
    },
    requestDeleteScene: (sceneId: string) => confirm({ about: 'scene', sceneId }),
    requestDeleteAllScenes: () => confirm({ about: 'all-scenes' }),
    ask: (question: WorkspaceUiState['question']) => patch(store, { question }),
    closeConfirmation: () => patch(store, { confirmation: null }),
    /** The editor reports each step of a drag, and its end without the edges. */
    setCenterGuides: (report: GuideReport) => {
      if ('left' in report) dragSteps += 1;
      else {
        if (dragSteps >= STEPS_OF_A_DRAG) setSelectedElement(null);
        dragSteps = 0;
      }
      const { centerGuides } = store.getState();
      const differs = FLAGS.some((flag) => Boolean(centerGuides[flag]) !== Boolean(report[flag]));
      if (differs) patch(store, { centerGuides: report });
    },
  };
};
export type WorkspaceUi = ReturnType<typeof createWorkspaceUi>;

/**
 * A press on one of these elements keeps the selection: it works with the selected source or has nothing to do with the
 * canvas.
 */
const KEEPS_SELECTION = [
  'button, a, input, textarea, select, label, summary, [contenteditable=true]',
  '[role=button], [role=menu], [role=menuitem], [role=dialog], [role=tab], [role=radio], [role=slider]',
  '[role=option], [role=listbox], [role=checkbox], [role=switch]',
  '.vn-source-row, .selection-chrome, .selection-distance, .canvas-editable, [data-keep-selection]',
].join();

const useSelectionClearing = (ui: WorkspaceUi) => {
  const hasSelection = useStore(ui.store, ({ selectedElement }) => selectedElement !== null);
  useEffect(() => {
    if (!hasSelection) return;
    const clear = ({ target }: PointerEvent) => {
      if (!(target instanceof Element && target.closest(KEEPS_SELECTION))) ui.setSelectedElement(null);
    };
    // Every dialog takes the focus when it opens.
    const clearBehindDialog = ({ target }: FocusEvent) => {
      if (target instanceof Element && target.closest(MODAL_DIALOG)) ui.setSelectedElement(null);
    };
    window.addEventListener('pointerdown', clear);
    window.addEventListener('focusin', clearBehindDialog);
    return () => {
      window.removeEventListener('pointerdown', clear);
      window.removeEventListener('focusin', clearBehindDialog);
    };
  }, [ui, hasSelection]);
};

const UiContext = createContext<WorkspaceUi | undefined>(undefined);
/** For other Studio windows, which use the state of the main one. */
export const WorkspaceUiProvider = UiContext.Provider;

export const StudioUiProvider = ({ children }: { children: ReactNode }) => {
  const [ui] = useState(createWorkspaceUi);
  useSelectionClearing(ui);
  return <UiContext value={ui}>{children}</UiContext>;
};

export const useStudioUi = (): WorkspaceUi => {
  const ui = useContext(UiContext);
  if (!ui) throw new Error('useStudioUi must be used within StudioUiProvider');
  return ui;
};
export const useStudioUiState = <Selected,>(select: (state: WorkspaceUiState) => Selected): Selected =>
  useStore(useStudioUi().store, select);

/** Clears the selection when a menu or field opens that takes the operator away from the canvas. */
export const useDeselectWhile = (isOpen: boolean): void => {
  const { setSelectedElement } = useStudioUi();
  useEffect(() => {
    if (isOpen) setSelectedElement(null);
  }, [isOpen, setSelectedElement]);
};
