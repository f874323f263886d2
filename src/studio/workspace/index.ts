export { CornerNotice } from './cards';
export { AfterwardsNotice } from './frame/AfterwardsNotice';
export { ExitStudioDialog } from './frame/ExitStudioDialog';
export { RefusedSignInNotice } from './frame/RefusedSignInNotice';
export { StudioSettlingGate } from './frame/SettlingGate';
export { NoticeDialog, ShowNotices } from './frame/ShowNotices';
export { StudioShell } from './frame/StudioShell';
export { titleOfWindow, useSurfaceOpener, windowOf } from './frame/surfaceTable';
export { useWorkspaceLayout } from './frame/useWorkspaceLayout';
export {
  type HotkeyAction,
  type HotkeyActionId,
  type HotkeyBindings,
  listHotkeyActions,
} from './hotkeys/hotkeyActions';
export {
  hotkeyConflict,
  loadHotkeyBindings,
  resetHotkeyBindings,
  saveHotkeyBindings,
} from './hotkeys/hotkeyBindings';
export {
  hotkeyComboOf,
  hotkeyDisplayLabel,
  isBindableHotkey,
  reservedShortcutReason,
} from './hotkeys/hotkeyCombination';
export { registerEscapeLayer } from './hotkeys/resolveHotkey';
export { captureLegacyArchive } from './layout/legacyImport';
export { createWorkspaceLayout } from './layout/workspaceLayout';
export { createSceneClock, type SceneClock, useSceneClock } from './rundown/sceneClock';
export { StudioWindowsManager } from './windows/manager/StudioWindowsManager';
export { createPanelWindows, usePanelWindows } from './windows/panelWindows';
export { StudioWindow } from './windows/StudioWindow';
export { createStudioWindows, useStudioWindows } from './windows/studioWindows';
