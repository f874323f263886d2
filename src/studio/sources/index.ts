export { createSourceClipboard } from './clipboard/sourceClipboard';
export { createSourceDialogs } from './createSourceDialogs';
export { SourceDialogShell } from './dialogs/SourceDialogShell';
export { SourceDialogs } from './dialogs/SourceDialogs';
export { SilentShareNotice } from './hint/SilentShareNotice';
export { SourcesPanel } from './panel/SourcesPanel';
export { reconnectCamera, reconnectScreen } from './panel/sourceRows';
export { useSourceChoices } from './useSourceChoices';
