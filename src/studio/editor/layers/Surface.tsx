import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { emojiPieces } from '../../../emojiFont';
import { useStore } from '../../../store';
import type { Box } from '../../composition';
import { type DrawingContext, loadShippedFonts, openCanvas, pixelsAround, stillContextOf } from '../../drawing';
import { scaledBox, usePane } from '../pane';

/**
 * 0 until the shipped fonts have loaded, and then another number whenever more emoji have. A canvas does not wait for a
 * font: text that is drawn or measured too early would use another one.
 */
const useShippedFonts = (): number => {
  const pieces = useStore(emojiPieces, (times) => times);
  const [areLoaded, setLoaded] = useState(false);
  useEffect(() => {
    loadShippedFonts(document.fonts).then(() => setLoaded(true));
  }, []);
  return areLoaded ? 1 + pieces : 0;
};

type SurfaceProps = {
  /** In design units. */
  width: number;
  height: number;
  label: string;
  /** Called again whenever a new function is passed. `scale` is the number of pixels for one design unit. */
  draw: (context: DrawingContext, scale: number) => void;
  /** The area that the drawing covers if it reaches beyond its box, in design units from the corner of the box. */
  coverOf?: (context: DrawingContext) => Box;
};

/** A still drawing, in the resolution of the display. */
export const Surface = ({ width, height, label, draw, coverOf }: SurfaceProps) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { scale, pixelRatio } = usePane();
  const fonts = useShippedFonts();
  const density = scale * pixelRatio;
  const across = Math.max(1, Math.round(width * density));
  const down = Math.max(1, Math.round(height * density));

  useLayoutEffect(() => {
    const context = stillContextOf(canvas.current);
    if (!context || !fonts) return;
    const box = { x: 0, y: 0, w: across, h: down };
    const { x, y, w, h } = coverOf ? pixelsAround(scaledBox(coverOf(openCanvas(1, 1).context), density)) : box;
    // Draw on a separate canvas. One in the page would use the page's tabular figures, which are wider than the
    // program's.
    const apart = openCanvas(w, h);
    apart.context.translate(-x, -y);
    draw(apart.context, density);
    // Giving a canvas its size also clears it.
    Object.assign(context.canvas, { width: w, height: h });
    const cssLength = (pixels: number) => `${pixels / pixelRatio}px`;
    Object.assign(context.canvas.style, {
      left: cssLength(x),
      top: cssLength(y),
      width: cssLength(w),
      height: cssLength(h),
    });
    context.drawImage(apart.canvas, 0, 0);
  }, [fonts, across, down, density, pixelRatio, draw, coverOf]);

  return <canvas ref={canvas} className="layer__surface" role="img" aria-label={label} />;
};
