import type { StudioRuntime } from '../../createStudioRuntime';
import { isBroadcasting, type StudioState } from '../../runtime';
import { MICROPHONE_CHANNEL } from '../../sound';
import type { HotkeyHandlers } from '../hotkeys/studioHotkeys';
import { notAvailable } from './notAvailable';
import { deletableSourceOf } from './questions';
import type { WorkspaceUi } from './workspaceUi';

/** The scene before or after the active one. The running order has ends: nothing wraps. */
export const sceneAfterStep = (
  { scenes, activeScene }: Pick<StudioState, 'scenes' | 'activeScene'>,
  step: 1 | -1,
): string | undefined => {
  const current = Math.max(
    0,
    scenes.findIndex(({ id }) => id === activeScene),
  );
  return scenes[Math.min(Math.max(current + step, 0), scenes.length - 1)]?.id;
};

/** The selected camera, or the only one. */
const cameraToToggle = ({ cameraSources }: StudioState, selection: string | null) =>
  cameraSources.find(({ id }) => selection === `camera:${id}`) ??
  (cameraSources.length === 1 ? cameraSources[0] : undefined);

/** What each shortcut does. One that is missing here leaves its keys to the page. */
export const createStudioCommands = (runtime: StudioRuntime, ui: WorkspaceUi): HotkeyHandlers => {
  const { store, actions, workspaceLayout } = runtime;
  const selection = () => ui.store.getState().selectedElement;
  const refuse = (reason: string) => actions.showNoticeModal(notAvailable(reason));

  const take = (transition: 'cut' | 'fade') => {
    if (store.getState().studioScreenMode === 'single')
      refuse('Cut and Fade take Preview to Vero in two-screen mode. On one screen, the canvas is already Vero.');
    else actions.takeProgram(transition);
  };
  const stepScene = (step: 1 | -1) => {
    const id = sceneAfterStep(store.getState(), step);
    if (id) actions.setActiveScene(id);
  };
  const toggleCamera = () => {
    const camera = cameraToToggle(store.getState(), selection());
    if (camera) actions.toggleCamera(camera.id);
    else if (store.getState().cameraSources.length > 1) refuse('Select the camera to show or hide first.');
  };
  const cut = () => {
    const key = selection();
    if (!key || !deletableSourceOf(store.getState(), key)) return;
    const refusal = actions.cutSelectedSource(key);
    if (refusal) refuse(refusal);
    else ui.requestRemoval(key, true);
  };

  return {
    'edit-copy': () => {
      const refusal = actions.copySelectedSource(selection());
      if (refusal) refuse(refusal);
    },
    'edit-paste': async () => {
      const refusal = await actions.pasteSourceClip();
      if (refusal) refuse(refusal);
    },
    'edit-cut': cut,
    'edit-undo': actions.undoCanvas,
    'edit-redo': actions.redoCanvas,
    'edit-delete': () => ui.requestRemoval(selection()),
    'clear-selection': () => ui.setSelectedElement(null),

    'toggle-vero': () => (isBroadcasting(store.getState()) ? ui.requestEndVero() : actions.toggleVero()),
    'take-cut': () => take('cut'),
    'take-fade': () => take('fade'),
    'toggle-recording': actions.toggleLocalRecording,
    'save-replay': actions.saveReplayClip,
    'capture-snapshot': actions.captureSnapshot,

    'toggle-camera': toggleCamera,
    'toggle-microphone': () =>
      actions.updateChannel(MICROPHONE_CHANNEL, { muted: !store.getState().channels[MICROPHONE_CHANNEL]?.muted }),
    'previous-scene': () => stepScene(-1),
    'next-scene': () => stepScene(1),

    'toggle-sources-panel': () => workspaceLayout.togglePanel('sources'),
    'toggle-scenes-panel': () => workspaceLayout.togglePanel('scenes'),
    'toggle-audio-panel': () => workspaceLayout.togglePanel('audio'),
    'toggle-chat-panel': () => workspaceLayout.togglePanel('chat'),
    'toggle-destinations-panel': () => workspaceLayout.togglePanel('destinations'),
    'popout-program': () => void actions.openStudioWindow('program'),
    'popout-preview': () => void actions.openStudioWindow('preview'),
    'open-settings': () => actions.openSettings('hotkeys'),
  };
};
