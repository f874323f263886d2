/*
 * Turns keyboard shortcuts into calls on the areas of the Studio that own the actions. The areas
 * are collected from one runtime, and the table of handlers is built from them and the workspace's
 * ui. One table serves many key presses, so handlers look up the state and the selection at the
 * moment of the press. A key that cannot do its work either does nothing or shows a notice with
 * the reason. While a webinar is shown, the camera and panel keys act on its workspace instead of
 * the dock.
 */
import { useBroadcast } from '../../broadcast';
import { useProgram } from '../../program';
import { useRecording } from '../../recording';
import {
  isBroadcasting,
  isInAnothersShow,
  type StudioRuntime,
  type StudioState,
  useNotices,
  useSettingsDialog,
} from '../../runtime';
import { useCanvas } from '../../scenes';
import type { WorkspaceUi } from '../../selection';
import { MICROPHONE_CHANNEL, useSound } from '../../sound';
import { useSourceClipboard } from '../../sources';
import { useWebinar } from '../../webinar';
import { focusPanelSoon } from '../dock/useFocusWithPanel';
import type { HotkeyHandlers } from '../hotkeys/studioHotkeys';
import { useStudioWindows } from '../windows/studioWindows';
import { isWebinarShown } from './isWebinarShown';
import { notAvailable } from './notAvailable';
import { deletableSourceOf } from './questions';
import { useWorkspaceLayout } from './useWorkspaceLayout';

/** The previous or next scene. It stops at the first and last one. */
export const sceneAfterStep = (
  { scenes, activeScene }: Pick<StudioState, 'scenes' | 'activeScene'>,
  step: 1 | -1,
): string | undefined => {
  // An active scene that is not in the list gives -1, which is raised to 0, so the step is then
  // counted from the first scene.
  const current = Math.max(
    0,
    scenes.findIndex(({ id }) => id === activeScene),
  );
  // Held within the list: from the last of 3 scenes, a step of 1 gives min(3, 2) = 2, the same
  // scene again. With no scenes the upper limit is -1, where nothing is found, and the result is
  // undefined.
  return scenes[Math.min(Math.max(current + step, 0), scenes.length - 1)]?.id;
};

/** The selected camera, or the only one. */
const cameraToToggle = ({ cameraSources }: StudioState, selection: string | null) =>
  cameraSources.find(({ id }) => selection === `camera:${id}`) ??
  (cameraSources.length === 1 ? cameraSources[0] : undefined);

/** The areas that shortcuts call. */
export const commandMeans = (studio: StudioRuntime) => ({
  store: studio.store,
  notices: useNotices.of(studio).actions,
  settings: useSettingsDialog.of(studio).actions,
  canvas: useCanvas.of(studio).actions,
  clipboard: useSourceClipboard.of(studio).actions,
  program: useProgram.of(studio).actions,
  sound: useSound.of(studio).actions,
  broadcast: useBroadcast.of(studio).actions,
  recording: useRecording.of(studio).actions,
  windows: useStudioWindows.of(studio).actions,
  layout: useWorkspaceLayout.of(studio),
  webinar: useWebinar.of(studio),
});
/**
 * Derived from the function above, so an area added there is known to the handlers without a
 * second list.
 */
export type CommandMeans = ReturnType<typeof commandMeans>;

/** The function of each shortcut. Keys of an action that is missing here are left to the page. */
export const createStudioCommands = (means: CommandMeans, ui: WorkspaceUi): HotkeyHandlers => {
  const { store, notices, canvas, clipboard, program, sound, broadcast, recording, windows, layout, webinar } = means;
  // A function, not a value: read only once, it would tie the keys to whatever was selected when
  // the table was built.
  const selection = () => ui.store.getState().selectedElement;
  const refuse = (reason: string) => notices.showNoticeModal(notAvailable(reason));

  const take = (transition: 'cut' | 'fade') => {
    if (store.getState().studioScreenMode === 'single')
      refuse('Cut and Fade take Preview to Vero in two-screen mode. On one screen, the canvas is already Vero.');
    else program.takeProgram(transition, true);
  };
  const stepScene = (step: 1 | -1) => {
    const id = sceneAfterStep(store.getState(), step);
    // At the first or last scene this is the scene that is already active, and it is set all the
    // same. Only an empty list ends without a call.
    if (id) canvas.setActiveScene(id);
  };
  const toggleCamera = () => {
    // In a webinar the key belongs to the host's camera, whatever is selected.
    if (isWebinarShown(store.getState())) return webinar.actions.toggleHostCamera();
    const camera = cameraToToggle(store.getState(), selection());
    if (camera) canvas.toggleCamera(camera.id);
    else if (store.getState().cameraSources.length > 1) refuse('Select the camera to show or hide first.');
  };
  const cut = () => {
    const key = selection();
    // Stops at a key whose source has gone or cannot be deleted, for example an overlay that is
    // switched off. Otherwise something could reach the clipboard with nothing to remove.
    if (!key || !deletableSourceOf(store.getState(), key)) return;
    // The clipboard comes first and the question second. If the clipboard refuses, no removal is
    // requested, since the source could not be pasted again.
    const refusal = clipboard.cutSelectedSource(key);
    if (refusal) refuse(refusal);
    else ui.requestRemoval(key, true);
  };

  /** The panels of a webinar's workspace have fixed places. */
  const inWebinar = {
    // Sets the opposite of the present fold, so a second press undoes the first.
    sources: () => webinar.actions.setFolded('sources', !webinar.folds.getState().sources),
    scenes: () => refuse('In a webinar, the scenes are in the menu at the top.'),
    audio: () => ui.openSurface('audio-panel'),
    chat: () => webinar.actions.openTalk('chat'),
    destinations: () => webinar.actions.setRightTab('destinations'),
  };
  // Returns a handler instead of acting, so the mode is looked at on each press and not when the
  // table is built. The type allows only panels with an entry in `inWebinar`, so a new panel key
  // needs its webinar action first.
  const togglePanel = (panel: keyof typeof inWebinar) => () => {
    const state = store.getState();
    if (isWebinarShown(state)) return inWebinar[panel]();
    // In another show these panels are hidden, and toggling them would only show afterwards.
    if (isInAnothersShow(state) && (panel === 'chat' || panel === 'destinations')) return;
    // The toggle has to come before the focus: a panel that was hidden is not there to take it
    // earlier.
    layout.togglePanel(panel);
    focusPanelSoon(panel);
  };

  // Some entries are an area's own function, such as `canvas.undoCanvas`. They are read now, so
  // `canvas` and `recording` must exist when the table is built, and the functions must not need
  // their area as `this`. For Vero the two directions differ: off air the key starts at once, on
  // air it only asks for the end.
  return {
    'edit-copy': () => {
      const key = selection();
      // Without a selection `key` is null, and so is `refusal`: nothing is copied and no notice
      // appears.
      const refusal = key && clipboard.copySelectedSource(key);
      if (refusal) refuse(refusal);
    },
    'edit-paste': async () => {
      // Pasting takes time, and only its result tells whether there is a refusal to show.
      const refusal = await clipboard.pasteSourceClip();
      if (refusal) refuse(refusal);
    },
    'edit-cut': cut,
    'edit-undo': canvas.undoCanvas,
    'edit-redo': canvas.redoCanvas,
    'edit-delete': () => ui.requestRemoval(selection()),
    'clear-selection': () => ui.setSelectedElement(null),

    'toggle-vero': () => (isBroadcasting(store.getState()) ? ui.requestEndVero() : broadcast.toggleVero()),
    'take-cut': () => take('cut'),
    'take-fade': () => take('fade'),
    'toggle-recording': recording.toggleLocalRecording,
    'save-replay': recording.saveReplayClip,
    'capture-snapshot': recording.captureSnapshot,

    'toggle-camera': toggleCamera,
    'toggle-microphone': () =>
      sound.updateChannel(MICROPHONE_CHANNEL, { muted: !store.getState().channels[MICROPHONE_CHANNEL]?.muted }),
    'previous-scene': () => stepScene(-1),
    'next-scene': () => stepScene(1),

    'toggle-sources-panel': togglePanel('sources'),
    'toggle-scenes-panel': togglePanel('scenes'),
    'toggle-audio-panel': togglePanel('audio'),
    'toggle-chat-panel': togglePanel('chat'),
    'toggle-destinations-panel': togglePanel('destinations'),
    'popout-program': () => void windows.openStudioWindow('program'),
    'popout-preview': () => void windows.openStudioWindow('preview'),
    'open-settings': () => means.settings.openSettings('hotkeys'),
  };
};
