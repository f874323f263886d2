export { DrawingTools } from './drawing/DrawingTools';
export { PreviewCanvas } from './PreviewCanvas';
export { createVeroDiagnostics, useVeroDiagnostics } from './veroDiagnostics';
