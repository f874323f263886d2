export { isCanvasInView } from './canvasInView';
export { DrawingTools } from './drawing/DrawingTools';
export { PreviewCanvas } from './PreviewCanvas';
export { VeroAudioPlayers } from './players/StageAudioPlayers';
export { createVeroDiagnostics, useVeroDiagnostics } from './veroDiagnostics';
