/** Without one of these there is no picture, no sound or no sign-in. Other browsers than Chromium's lack several. */
const NEEDED = ['MediaStreamTrackProcessor', 'MediaStreamTrackGenerator', 'indexedDB', 'SharedArrayBuffer'];

export const isSupported = (): boolean =>
  NEEDED.every((name) => name in globalThis) && globalThis.crypto?.subtle !== undefined;

/** The operator may forbid a site to store anything; reading it fails then. */
export const hasStorage = (): boolean => {
  try {
    return Boolean(localStorage && sessionStorage);
  } catch {
    return false;
  }
};
