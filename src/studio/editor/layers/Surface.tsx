import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type DrawingContext, loadShippedFonts, openCanvas } from '../../drawing';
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
    // A canvas of the page would write with the page's tabular figures, and so wider than the program does.
    const apart = openCanvas(across, down);
    draw(apart.context, density);
    // Giving a canvas its size also clears it.
    Object.assign(context.canvas, { width: across, height: down });
    context.drawImage(apart.canvas, 0, 0);
  }, [hasFonts, across, down, density, draw]);

  const style = { width: across / pixelRatio, height: down / pixelRatio };
  return <canvas ref={canvas} className="layer__surface" role="img" aria-label={label} style={style} />;
};
