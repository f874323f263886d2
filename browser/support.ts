/** Without one of these there is no picture, no sound or no sign-in. Only Chromium has all of them. */
const NEEDED = ['MediaStreamTrackProcessor', 'MediaStreamTrackGenerator', 'indexedDB', 'SharedArrayBuffer'];

export const isSupported = (): boolean =>
  NEEDED.every((name) => name in globalThis) && globalThis.crypto?.subtle !== undefined;

/** The operator may block the storage of a site. Reading it then fails. */
export const hasStorage = (): boolean => {
  try {
    return Boolean(localStorage && sessionStorage);
  } catch {
    return false;
  }
};
