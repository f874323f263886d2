export type Device = Pick<Navigator, 'userAgent' | 'maxTouchPoints'> & {
  hasCoarsePointer: boolean;
  screen: Pick<Screen, 'width' | 'height'>;
};

const SMALLEST_TABLET = 600;

/**
 * A phone's screen has no room for the Studio. Not every phone says that it is one, and a tablet may look like a large
 * one.
 */
export const isPhone = ({ userAgent, maxTouchPoints, hasCoarsePointer, screen }: Device): boolean => {
  const names = (name: string) => userAgent.toLowerCase().includes(name);
  if (names('iphone') || names('ipod') || (names('android') && names('mobile'))) return true;
  if (names('ipad') || names('tablet')) return false;
  const shortSide = Math.min(screen.width, screen.height);
  return hasCoarsePointer && maxTouchPoints > 0 && shortSide > 0 && shortSide < SMALLEST_TABLET;
};
