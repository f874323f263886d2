export { createProgram, type Program } from './createProgram';
export { ProgramPane } from './ProgramPane';
export type { BroadcastRenderer, ProgramRenderer, ProgramRendererMetrics } from './picture/bus';
export { type OnAir, sourceIdsOnAir, type TransitionKind } from './takeModel';
export {
  MonitorButton,
  OrientationControl,
  ScreenModeControl,
  TransitionControls,
  VeroModeControl,
} from './WorkflowControls';
