export type Orientation = 'landscape' | 'portrait';
export type Size = { width: number; height: number };
export type Box = { x: number; y: number; w: number; h: number };
export type FrameRect = { left: number; top: number; width: number; height: number };

const DESIGN_FRAMES: Record<Orientation, Size> = {
  landscape: { width: 960, height: 540 },
  portrait: { width: 540, height: 960 },
};

export const orientationOf = (value: unknown): Orientation => (value === 'portrait' ? 'portrait' : 'landscape');

/** Every box is measured in this frame, whatever the size of the output. */
export const designFrameFor = (orientation: Orientation): Size => ({ ...DESIGN_FRAMES[orientationOf(orientation)] });

/** The box of a layer that fills the frame. */
export const frameBox = (orientation: Orientation): Box => {
  const { width, height } = designFrameFor(orientation);
  return { x: 0, y: 0, w: width, h: height };
};

/** The box of a layer, without its other fields. */
export const boxOf = ({ x, y, w, h }: Box): Box => ({ x, y, w, h });

/** A box in fractions of the design frame. */
export const normalizeBox = ({ x, y, w, h }: Box, orientation: Orientation): Box => {
  const { width, height } = designFrameFor(orientation);
  return { x: x / width, y: y / height, w: w / width, h: h / height };
};

export const denormalizeBox = ({ x, y, w, h }: Box, orientation: Orientation): Box => {
  const { width, height } = designFrameFor(orientation);
  return { x: x * width, y: y * height, w: w * width, h: h * height };
};

/** The largest rectangle of the design frame's shape inside a container, centred. */
export const frameRectInContainer = (width: number, height: number, orientation: Orientation): FrameRect => {
  const container = { width: Math.max(1, width), height: Math.max(1, height) };
  const design = designFrameFor(orientation);
  const aspect = design.width / design.height;
  const isWider = container.width / container.height > aspect;
  const frame = isWider
    ? { width: container.height * aspect, height: container.height }
    : { width: container.width, height: container.width / aspect };
  return {
    left: (container.width - frame.width) / 2,
    top: (container.height - frame.height) / 2,
    ...frame,
  };
};

export type FrameSide = 'left' | 'right' | 'top' | 'bottom';

/** A box beside the frame may overlap it by this much, because its place was computed. */
const ROUNDING = 1e-6;

/** The edge of the frame that the whole box lies beyond, if there is one. */
export const offFrameEdge = ({ x, y, w, h }: Box, { width, height }: Size): FrameSide | undefined => {
  if (x + w <= ROUNDING) return 'left';
  if (x >= width - ROUNDING) return 'right';
  if (y + h <= ROUNDING) return 'top';
  return y >= height - ROUNDING ? 'bottom' : undefined;
};

/** The overlap of two boxes, if there is one. */
export const intersectBoxes = (a: Box, b: Box): Box | undefined => {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const w = Math.min(a.x + a.w, b.x + b.w) - x;
  const h = Math.min(a.y + a.h, b.y + b.h) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : undefined;
};
