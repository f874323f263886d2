import { solidBox, solidSize } from './crop';
import type { Box, Size } from './frame';
import { clamp, finiteOr } from './values';

const SLACK = 0.000001;

export type Bounds = { left: number; top: number; right: number; bottom: number; width: number; height: number };

const cosAndSin = (degrees: number): [number, number] => {
  const radians = (finiteOr(degrees, 0) * Math.PI) / 180;
  return [Math.cos(radians), Math.sin(radians)];
};

/** Converts a vector on the screen into the axes of a rotated layer. */
export const toBoxAxes = (dx: number, dy: number, rotation: number): { x: number; y: number } => {
  const [cos, sin] = cosAndSin(rotation);
  return { x: cos * dx + sin * dy, y: -sin * dx + cos * dy };
};

/** Converts a vector in the axes of a rotated layer back to the screen. */
export const fromBoxAxes = (dx: number, dy: number, rotation: number): { x: number; y: number } =>
  toBoxAxes(dx, dy, -rotation);

export const centreOf = ({ x, y, w, h }: Box): { x: number; y: number } => ({ x: x + w / 2, y: y + h / 2 });

const boxAround = (centre: { x: number; y: number }, w: number, h: number): Box => ({
  x: centre.x - w / 2,
  y: centre.y - h / 2,
  w,
  h,
});

/** The upright rectangle around a box that is turned about its centre. */
export const rotatedBounds = (box: Box, rotation: number): Bounds => {
  const solid = solidBox(box);
  const [cos, sin] = cosAndSin(rotation).map(Math.abs) as [number, number];
  const width = cos * solid.w + sin * solid.h;
  const height = sin * solid.w + cos * solid.h;
  const { x, y } = boxAround(centreOf(solid), width, height);
  return { left: x, top: y, right: x + width, bottom: y + height, width, height };
};

export const isRotatedBoxInFrame = (box: Box, rotation: number, frame: Size): boolean => {
  const { left, top, right, bottom } = rotatedBounds(box, rotation);
  const { width, height } = solidSize(frame);
  return left >= -SLACK && top >= -SLACK && right <= width + SLACK && bottom <= height + SLACK;
};

/** Shrinks and moves a turned box until all of it lies in the frame. */
export const fitRotatedBoxInFrame = (box: Box, frame: Size, rotation = 0): Box => {
  const solid = solidBox(box);
  const { width, height } = solidSize(frame);
  const bounds = rotatedBounds(solid, rotation);
  const scale = Math.min(1, width / bounds.width, height / bounds.height);
  const halfWidth = (bounds.width * scale) / 2;
  const halfHeight = (bounds.height * scale) / 2;
  const centre = centreOf(solid);
  const held = {
    x: clamp(centre.x, halfWidth, width - halfWidth),
    y: clamp(centre.y, halfHeight, height - halfHeight),
  };
  return boxAround(held, solid.w * scale, solid.h * scale);
};
