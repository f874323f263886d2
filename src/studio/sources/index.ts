export { createSourceDialogs } from './createSourceDialogs';
export { SourceDialogShell } from './dialogs/SourceDialogShell';
export { SourceDialogs } from './dialogs/SourceDialogs';
export { useSourceChoices } from './useSourceChoices';
