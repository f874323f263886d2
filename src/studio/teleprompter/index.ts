export { createTeleprompter, type Teleprompter, useTeleprompter } from './createTeleprompter';
export { PresenterScreen } from './PresenterScreen';
export { TeleprompterPanel } from './panel/TeleprompterPanel';
export { ScriptButton } from './ScriptButton';
