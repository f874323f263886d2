import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type DrawingContext, loadShippedFonts } from '../../drawing';
import { usePane } from '../pane';

/** A canvas does not wait for a font: a text that is drawn or measured before would be so in another one. */
const useShippedFonts = (): boolean => {
  const [areLoaded, setLoaded] = useState(false);
  useEffect(() => {
    loadShippedFonts(document.fonts).then(() => setLoaded(true));
  }, []);
  return areLoaded;
};

type SurfaceProps = {
  /** In design units. */
  width: number;
  height: number;
  label: string;
  /** Is called again when it is another function. `scale` is the number of pixels for one design unit. */
  draw: (context: DrawingContext, scale: number) => void;
};

/** A drawing that stands still, with one pixel for each of the display. */
export const Surface = ({ width, height, label, draw }: SurfaceProps) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { scale, pixelRatio } = usePane();
  const hasFonts = useShippedFonts();
  const density = scale * pixelRatio;
  const across = Math.max(1, Math.round(width * density));
  const down = Math.max(1, Math.round(height * density));

  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !hasFonts) return;
    // Giving a canvas its size also clears it.
    context.canvas.width = across;
    context.canvas.height = down;
    draw(context, density);
  }, [hasFonts, across, down, density, draw]);

  const style = { width: across / pixelRatio, height: down / pixelRatio };
  return <canvas ref={canvas} className="layer__surface" role="img" aria-label={label} style={style} />;
};
