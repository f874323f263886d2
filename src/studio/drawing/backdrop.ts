import type { Box, Size } from '../composition';
import type { DrawingContext } from './context';

/** The backdrop is larger than its box, because its blur fades to black at the edges. */
export const BACKDROP_SCALE = 1.12;

/** At full resolution, this blur takes 80 ms for a 1080p frame. At an eighth of it, nobody sees a difference. */
const BLURRED_AT = 1 / 8;

/** For a picture that moves: `draw` fills the canvas, which is stretched over the backdrop's place. */
export const drawOutOfFocus = (context: DrawingContext, draw: () => void): void => {
  const { width, height } = context.canvas;
  // Draw the sharp picture first: without it, the blur would fade to black at the edges.
  draw();
  context.filter = `blur(${Math.max(1, Math.max(width, height) * 0.015)}px)`;
  draw();
  context.filter = 'none';
  context.fillStyle = 'rgba(0, 0, 0, 0.35)';
  context.fillRect(0, 0, width, height);
};

/** The size at which a backdrop is drawn. */
export const backdropSize = ({ w, h }: Box): Size => ({
  width: Math.max(1, Math.ceil(w * BLURRED_AT)),
  height: Math.max(1, Math.ceil(h * BLURRED_AT)),
});
