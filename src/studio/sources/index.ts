export { createSourceClipboard, useSourceClipboard } from './clipboard/sourceClipboard';
export { createSourceDialogs, useSourceDialogs } from './createSourceDialogs';
export { SourceDialogs } from './dialogs/SourceDialogs';
export { ShareSoundHint } from './hint/ShareSoundHint';
export { type LastLayer, removalQuestion, removeSources, WHAT_ENDS } from './panel/removal';
export { SourcesPanel } from './panel/SourcesPanel';
export { reconnectCamera, reconnectScreen } from './panel/sourceRows';
export { AdvancedOutputs } from './rtmp/AdvancedOutputs';
export { useSourceChoices } from './useSourceChoices';
