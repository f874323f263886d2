import { emojiPieces, offerEmoji } from '../../../emojiFont';
import { showLife } from '../../../workerLife';
import {
  drawNothingSharedPlaceholder,
  type LayerBitmap,
  loadShippedFonts,
  openPixelCanvas,
  rasterizeLayer,
} from '../../drawing';
import type { PaintedState, Still, ToPainter } from './messages';

/**
 * Stands between the page and the compositor, and turns texts, pictures and drawings into bitmaps. A large picture or
 * a long drawing takes several frame times, which the compositor does not have.
 */

const { fonts } = self as unknown as { fonts: FontFaceSet };
const fontsLoaded = loadShippedFonts(fonts);
offerEmoji(fonts);
const pictures = new Map<string, ImageBitmap>();

let compositor: MessagePort | undefined;
let newest: Extract<ToPainter, { kind: 'state' }> | undefined;
/** The stills of the last state that the compositor got. It holds them until it gets a state without them. */
let delivered = new Set<string>();
let isDue = false;

const paint = ({ stage, layer, chat }: Still): LayerBitmap | undefined => {
  if (!layer) {
    const context = openPixelCanvas(stage.output);
    drawNothingSharedPlaceholder(context, stage.frame);
    return { x: 0, y: 0, bitmap: context.canvas.transferToImageBitmap() };
  }
  const picture = 'url' in layer ? pictures.get(layer.url) : undefined;
  return rasterizeLayer(layer, stage, {
    chat,
    image: picture && { picture, width: picture.width, height: picture.height },
  });
};

const deliver = () => {
  isDue = false;
  if (!compositor || !newest) return;
  const painted: PaintedState = { state: newest.state, bitmaps: new Map() };
  for (const [key, still] of newest.stills) {
    try {
      const bitmap = delivered.has(key) ? undefined : paint(still);
      if (bitmap) painted.bitmaps.set(key, bitmap);
    } catch {
      // That layer is missing; the others go on air.
    }
  }
  delivered = new Set(newest.stills.keys());
  compositor.postMessage(
    painted,
    [...painted.bitmaps.values()].map(({ bitmap }) => bitmap),
  );
};

/** After the messages that have arrived: of a drag's many states only the last is painted. */
const deliverSoon = () => {
  if (!isDue) fontsLoaded.then(() => setTimeout(deliver));
  isDue = true;
};

/** For a compositor that has none, or when they must be painted again. */
const deliverAll = () => {
  delivered = new Set();
  deliverSoon();
};
emojiPieces.subscribe(deliverAll);

self.onmessage = ({ data }: MessageEvent<ToPainter>) => {
  if (data.kind === 'picture') {
    pictures.get(data.token)?.close();
    if (data.bitmap) pictures.set(data.token, data.bitmap);
    else pictures.delete(data.token);
    return;
  }
  if (data.kind === 'state') {
    newest = data;
    return deliverSoon();
  }
  compositor?.close();
  compositor = data.port;
  deliverAll();
};
showLife();
