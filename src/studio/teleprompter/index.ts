export { createTeleprompter, type Teleprompter, useTeleprompter } from './createTeleprompter';
export { keepReading } from './keepReading';
export { PresenterScreen } from './PresenterScreen';
export { TeleprompterPanel } from './panel/TeleprompterPanel';
export { ScriptButton } from './ScriptButton';
