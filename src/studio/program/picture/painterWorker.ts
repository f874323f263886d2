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
 * Turns texts, pictures and drawings into bitmaps for the compositor, which has no time for it: a large picture or a
 * long drawing takes several frame times.
 */

const { fonts } = self as unknown as { fonts: FontFaceSet };
const fontsLoaded = loadShippedFonts(fonts);
offerEmoji(fonts);
const pictures = new Map<string, ImageBitmap>();

let compositor: MessagePort | undefined;
let newest: Extract<ToPainter, { kind: 'state' }> | undefined;
/** The stills of the last state that the compositor got. It keeps each of them until it gets a state without it. */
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
      // This layer is left out; the others go on air.
    }
  }
  delivered = new Set(newest.stills.keys());
  compositor.postMessage(
    painted,
    [...painted.bitmaps.values()].map(({ bitmap }) => bitmap),
  );
};

/** Reads the messages that have already arrived first, so that only the last state of a drag is painted. */
const deliverSoon = () => {
  if (!isDue) fontsLoaded.then(() => setTimeout(deliver));
  isDue = true;
};

/** Paints every still again: a new compositor has none, and new emoji change them. */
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
