type Device = {
  userAgent: string;
  maxTouchPoints: number;
  /** The finger is the finest pointer. */
  coarsePointer: boolean;
  /** Of the screen, in CSS pixels. */
  screenShortSide: number;
};

const WIDEST_PHONE = 600;

/** The Studio needs a computer or a tablet. */
export const isPhoneDevice = ({ userAgent, maxTouchPoints, coarsePointer, screenShortSide }: Device): boolean => {
  const names = (word: string) => userAgent.toLowerCase().includes(word);
  if (names('iphone') || names('ipod') || (names('android') && names('mobile'))) return true;
  if (names('ipad') || names('tablet')) return false;
  return coarsePointer && maxTouchPoints > 0 && screenShortSide > 0 && screenShortSide < WIDEST_PHONE;
};

export const isPhoneBrowser = (): boolean =>
  typeof window !== 'undefined' &&
  // A small touch screen on the desktop is still the desktop.
  window.varnelo?.runtime?.kind !== 'desktop' &&
  isPhoneDevice({
    userAgent: navigator.userAgent,
    maxTouchPoints: navigator.maxTouchPoints,
    coarsePointer: window.matchMedia('(pointer: coarse)').matches,
    screenShortSide: Math.min(window.screen.width, window.screen.height),
  });

/** Where guests arrive from an invitation link. */
export const isPublicGuestRoute = (path: string): boolean => path.replace(/\/+$/, '') === '/guest';
