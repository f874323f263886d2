/** The drawing code runs on the page and in workers. */
export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/**
 * Stays in main memory: the program is composed there, and a canvas on the graphics card is lost if its driver
 * restarts.
 */
export const openCanvas = (width: number, height: number): { canvas: OffscreenCanvas; context: DrawingContext } => {
  const canvas = new OffscreenCanvas(Math.max(1, width), Math.max(1, height));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser cannot create a canvas.');
  return { canvas, context };
};

/** For a still drawing on the page. It stays in main memory, too, so it is not lost either. */
export const stillContextOf = (canvas: HTMLCanvasElement | null): CanvasRenderingContext2D | null | undefined =>
  canvas?.getContext('2d', { willReadFrequently: true });

/** Restores the context, even if something cannot be drawn: the next layers and frames depend on it. */
export const keepingState = <Result>(context: DrawingContext, draw: () => Result): Result => {
  context.save();
  try {
    return draw();
  } finally {
    context.restore();
  }
};

export const turnAbout = (context: DrawingContext, pivot: { x: number; y: number }, degrees: number): void => {
  context.translate(pivot.x, pivot.y);
  context.rotate((degrees * Math.PI) / 180);
  context.translate(-pivot.x, -pivot.y);
};

/**
 * Draws on a separate layer, and then puts that layer over the picture as a whole. So an eraser removes only what is on
 * that layer, and the parts of a translucent drawing do not show through each other where they overlap.
 */
export const drawOnOwnLayer = (context: DrawingContext, alpha: number, draw: (layer: DrawingContext) => void): void => {
  const { width, height } = context.canvas;
  const layer = openCanvas(width, height);
  layer.context.setTransform(context.getTransform());
  draw(layer.context);
  keepingState(context, () => {
    context.resetTransform();
    context.globalAlpha *= alpha;
    context.drawImage(layer.canvas, 0, 0);
  });
};
