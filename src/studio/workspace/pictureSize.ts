import type { OutputQuality } from '../scenes';

/** The size of the picture that goes out, such as "1080 × 1920". */
export const pictureSizeText = ({ resolution, orientation }: OutputQuality): string => {
  const sides = resolution.split('x').map(Number);
  const long = Math.max(...sides);
  const short = Math.min(...sides);
  return orientation === 'portrait' ? `${short} × ${long}` : `${long} × ${short}`;
};
