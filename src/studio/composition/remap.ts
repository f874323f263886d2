import {
  type Box,
  denormalizeBox,
  designFrameFor,
  type FrameSide,
  frameBox,
  type Orientation,
  offFrameEdge,
} from './frame';
import { isRotatedBoxInFrame } from './rotation';
import type { SourceBox } from './sources';
import { clamp } from './values';

/**
 * A box that was stored in fractions of the frame comes back with tiny errors. Rounding gives the exact numbers again.
 */
const withoutRoundingError = ({ x, y, w, h }: Box): Box => {
  const round = (value: number) => Math.round(value * 1e9) / 1e9;
  return { x: round(x), y: round(y), w: round(w), h: round(h) };
};

const clampBox = ({ x, y, w, h }: Box, orientation: Orientation, leastWidth: number, leastHeight: number): Box => {
  const frame = designFrameFor(orientation);
  const width = clamp(w, Math.min(frame.width, leastWidth), frame.width);
  const height = clamp(h, Math.min(frame.height, leastHeight), frame.height);
  const held = { x: clamp(x, 0, frame.width - width), y: clamp(y, 0, frame.height - height), w: width, h: height };
  return withoutRoundingError(held);
};

export const clampOverlayBox = (box: Box, orientation: Orientation): Box => clampBox(box, orientation, 80, 60);
export const clampLayerBox = (box: Box, orientation: Orientation): Box => clampBox(box, orientation, 1, 1);

/** A part of each frame that has the same layers in it, in the same arrangement. */
export type Passage = Record<Orientation, Box>;

/** What viewers read keeps its size, all others the fraction of the frame's width, or their place in an arrangement. */
export type Kept = 'size' | 'fraction' | Passage;

const wholeFrames: Passage = { landscape: frameBox('landscape'), portrait: frameBox('portrait') };

const growthOf = (kept: Kept, old: Box, next: Box): number => {
  if (kept === 'size') return 1;
  return kept === 'fraction' ? next.w / old.w : Math.min(next.w / old.w, next.h / old.h);
};

/** Keeps the centre and the shape. The box shrinks if it would not fit. */
const carry = ({ x, y, w, h }: Box, from: Orientation, to: Orientation, kept: Kept): Box => {
  const { [from]: old, [to]: next } = typeof kept === 'string' ? wholeFrames : kept;
  const growth = growthOf(kept, old, next);
  const width = w * growth;
  const height = h * growth;
  const scale = Math.min(1, next.w / Math.max(1, width), next.h / Math.max(1, height));
  return {
    x: next.x + ((x + w / 2 - old.x) / old.w) * next.w - (width * scale) / 2,
    y: next.y + ((y + h / 2 - old.y) / old.h) * next.h - (height * scale) / 2,
    w: width * scale,
    h: height * scale,
  };
};

export const remapOverlayBox = (box: Box, from: Orientation, to: Orientation): Box =>
  clampOverlayBox(carry(box, from, to, 'size'), to);

/** Just outside an edge, unless the box lies further out anyway. */
const parkedBeyond = (edge: FrameSide, box: Box, orientation: Orientation): Box => {
  const { width, height } = designFrameFor(orientation);
  switch (edge) {
    case 'left':
      return { ...box, x: Math.min(box.x, -box.w) };
    case 'right':
      return { ...box, x: Math.max(box.x, width) };
    case 'top':
      return { ...box, y: Math.min(box.y, -box.h) };
    case 'bottom':
      return { ...box, y: Math.max(box.y, height) };
  }
};

/** A layer that is parked off the canvas stays off it: in the frame, the audience would see it. */
export const remapLayerBox = (box: Box, from: Orientation, to: Orientation, kept: Kept = 'fraction'): Box => {
  const carried = carry(box, from, to, kept);
  const edge = offFrameEdge(box, designFrameFor(from));
  return edge ? withoutRoundingError(parkedBeyond(edge, carried, to)) : clampLayerBox(carried, to);
};

/**
 * A remembered box has no minimum size: the logo is lower than the minimum for a new box, and would come back taller.
 */
export const recallBox = (box: Box, to: Orientation, rotation = 0): Box => {
  const recalled = denormalizeBox(box, to);
  const frame = designFrameFor(to);
  // A turned layer may lie in the frame although its upright box does not.
  const isInFrame = rotation !== 0 && isRotatedBoxInFrame(recalled, rotation, frame);
  return isInFrame || offFrameEdge(recalled, frame) ? withoutRoundingError(recalled) : clampLayerBox(recalled, to);
};

/** Boxes in fractions of the design frame, by layer. */
export type BoxMap = Record<string, Box>;

/** Puts a layer back where it last was in this orientation, or else carries its box over. */
export const turnLayer = <Layer extends SourceBox & { id: string }>(
  layer: Layer,
  saved: BoxMap | undefined,
  from: Orientation,
  to: Orientation,
  kept?: Kept,
): Layer => {
  const remembered = saved?.[layer.id];
  return {
    ...layer,
    ...(remembered ? recallBox(remembered, to, layer.rotation) : remapLayerBox(layer, from, to, kept)),
  };
};
