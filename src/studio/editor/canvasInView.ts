/** False while Preview lies behind another tab or is closed. Keys must not change what the operator does not see. */
export const isCanvasInView = (): boolean => document.querySelector('.broadcast-canvas')?.checkVisibility() ?? false;
