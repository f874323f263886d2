export { NoticeModalHost } from './cards';
export { ExitStudioDialog } from './frame/ExitStudioDialog';
export { StudioSettlingGate } from './frame/SettlingGate';
export { StudioShell } from './frame/StudioShell';
export { StudioUiProvider, useStudioUi, useStudioUiState, type WorkspaceUi } from './frame/workspaceUi';
export { registerEscapeLayer } from './hotkeys/resolveHotkey';
export { createWorkspaceLayout } from './layout/workspaceLayout';
