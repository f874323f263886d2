export { createProgram, type Program } from './createProgram';
export { MonitorPane, ProgramPane } from './ProgramPane';
export { createRestingHand } from './restingHand';
export type { OnAir } from './takeModel';
export {
  MonitorButton,
  OrientationControl,
  ScreenModeControl,
  TransitionControls,
  VeroModeControl,
  VeroMuteButton,
} from './WorkflowControls';
