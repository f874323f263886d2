export { DrawingTools } from './drawing/DrawingTools';
export { PreviewCanvas } from './PreviewCanvas';
