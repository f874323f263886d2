export { createTeleprompter, type Teleprompter, useTeleprompter } from './createTeleprompter';
export { LastPresenterScreen, PresenterScreen } from './PresenterScreen';
export { TeleprompterPanel } from './panel/TeleprompterPanel';
export { usePageKeys } from './panel/useReadingKeys';
export { ScriptButton } from './ScriptButton';
