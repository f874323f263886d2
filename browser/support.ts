/** Without one of these there is no picture, no sound or no sign-in. Other browsers than Chromium's lack several. */
const NEEDED = ['MediaStreamTrackProcessor', 'MediaStreamTrackGenerator', 'indexedDB', 'SharedArrayBuffer'];

export const isSupported = (): boolean =>
  NEEDED.every((name) => name in globalThis) && globalThis.crypto?.subtle !== undefined;
