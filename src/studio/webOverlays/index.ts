export { createWebOverlays } from './createWebOverlays';
