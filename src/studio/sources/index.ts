export { createSourceDialogs } from './createSourceDialogs';
export { SourceDialogShell } from './dialogs/SourceDialogShell';
export { SourceDialogs } from './dialogs/SourceDialogs';
export { SourcesPanel } from './panel/SourcesPanel';
export { useSourceChoices } from './useSourceChoices';
