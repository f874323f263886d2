/** The drawing code runs on the page and in workers. */
export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** In the processor's memory: the program is put together there, and what lies on a graphics card goes with its driver. */
export const openCanvas = (width: number, height: number): { canvas: OffscreenCanvas; context: DrawingContext } => {
  const canvas = new OffscreenCanvas(Math.max(1, width), Math.max(1, height));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser gives no canvas to draw on.');
  return { canvas, context };
};

/** Leaves the context as it was, also when something cannot be drawn: the next layers and frames depend on it. */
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
 * Draws on a layer of its own, which then goes over the picture as one: an eraser takes away only what was drawn on
 * that layer, and nothing shines through where parts of a translucent whole lie on each other.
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
