export { createWebOverlays, useWebOverlays, type WebOverlays } from './createWebOverlays';
export { PageHand } from './interaction/PageHand';
export { WebOverlayInteractWindow } from './interaction/WebOverlayInteractWindow';
export { needsRefreshConfirmation, urlHost, type WebOverlaySettings } from './overlayRules';
