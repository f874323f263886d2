import { type Box, type Size, SNAP_FRACTION } from '../composition';

const ON_EDGE = 0.5;

/** Tells the workspace that a drag has ended. */
export const NO_GUIDES = { v: false, h: false };

/** The centre lines and edges of the frame on which a box lies. */
export const snapGuidesFor = ({ x, y, w, h }: Box, { width, height }: Size) => ({
  v: Math.abs(x + w / 2 - width / 2) <= width * SNAP_FRACTION,
  h: Math.abs(y + h / 2 - height / 2) <= height * SNAP_FRACTION,
  left: Math.abs(x) <= ON_EDGE,
  right: Math.abs(x + w - width) <= ON_EDGE,
  top: Math.abs(y) <= ON_EDGE,
  bottom: Math.abs(y + h - height) <= ON_EDGE,
});
