export { chatInPicture } from './busContent';
export { createProgram, type Program, useProgram } from './createProgram';
export { isGuestLayer, leftOnVero, newToVero } from './newToVero';
export { MonitorPane, ProgramPane } from './ProgramPane';
export { createRestingHand } from './restingHand';
export { type ChatItem, programPart, type StreamMetrics, type TakesLearned } from './state';
export type { OnAir } from './takeModel';
export { showsNothing } from './takes';
export {
  OrientationControl,
  ScreenModeControl,
  TransitionControls,
  VeroModeControl,
} from './WorkflowControls';
