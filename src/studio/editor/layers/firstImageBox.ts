import { type Box, clamp, type Size } from '../../composition';

const WIDEST_SHARE = 0.34;
const LEAST_SIDE = 32;

/** A new picture is shown in its own size on the screen, but no wider than a third of the frame. */
export const firstImageBox = ({ x, y }: Box, picture: Size, frame: Size, pixelsPerUnit: number): Box => {
  const aspect = Math.max(0.05, picture.width / picture.height);
  const width = Math.min(WIDEST_SHARE * frame.width, picture.width / pixelsPerUnit, frame.height * aspect);
  const w = Math.max(LEAST_SIDE, width);
  const h = Math.max(LEAST_SIDE, width / aspect);
  return { x: clamp(x, 0, frame.width - w), y: clamp(y, 0, frame.height - h), w, h };
};
