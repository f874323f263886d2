/*
 * Draws small test pictures on offscreen canvases and reduces them to shares, distances and color
 * names. Layers are given in design units on a stage 960 wide, while pixels are read from an
 * output of 1280 x 720, so lengths are converted by 4/3 in between. Titles can be drawn directly
 * or composed from bitmaps, and comparing both ways is the purpose of several functions. The fonts
 * are loaded before anything else, since measuring with a substitute font would change the
 * results.
 */
import { defaultTextStyle, type TextStyle } from '../../src/studio/composition';
import {
  type DrawingContext,
  drawPicture,
  loadShippedFonts,
  measureTextSource,
  placePicture,
  rasterizeLayer,
  type StillLayer,
  stageFor,
} from '../../src/studio/drawing';
import type { PictureLayer } from '../../src/studio/drawing/programLayers';
import { drawStillLayer } from '../../src/studio/drawing/stillLayers';

/** Runs inside a browser, on the page and in a worker. */

const scope = self as unknown as { document?: Document; fonts: FontFaceSet };
// A page keeps its fonts at the document, a worker at its global scope. The await holds back
// whoever imports this module until the fonts are there.
await loadShippedFonts(scope.document?.fonts ?? scope.fonts);

const OUTPUT = { width: 1280, height: 720 };
const stage = stageFor('landscape', OUTPUT);
const STAGE_BOX = { x: 0, y: 0, w: 960, h: 540 };

/**
 * Each call gives a new canvas that is filled completely, so the pictures are opaque and do not
 * affect one another.
 */
const open = (color: string): OffscreenCanvasRenderingContext2D => {
  const canvas = new OffscreenCanvas(OUTPUT.width, OUTPUT.height);
  // Announces that pixels will be read back often, which these functions do after drawing.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser gives no canvas.');
  context.fillStyle = color;
  context.fillRect(0, 0, OUTPUT.width, OUTPUT.height);
  return context;
};

const pixelsOf = (context: OffscreenCanvasRenderingContext2D): Uint8ClampedArray =>
  context.getImageData(0, 0, OUTPUT.width, OUTPUT.height).data;

/**
 * The box reaches from 80 to 780 across, and the measuring of free space below relies on these two
 * edges. The text is also the id, so texts within one picture must differ.
 */
const title = (content: string, y: number, style: Partial<TextStyle> = {}, rotation = 0): StillLayer => ({
  id: content,
  type: 'text',
  z: 0,
  rotation,
  transparent: true,
  box: { x: 80, y, w: 700, h: 130 },
  content,
  style: { ...defaultTextStyle(), fontSize: 52, ...style },
});

const effects = { outlineColor: '#7020c0', outlineWidth: 3, shadowBlur: 8, shadowOffsetX: 6, shadowOffsetY: 6 };
/**
 * Together the three cover two writing directions, spacing, opacity, a background and turns both
 * ways, with outline and shadow throughout.
 */
const TITLES = [
  title('Good evening, Ærøskøbing, and welcome', 20, { ...effects, letterSpacing: 4, align: 'center' }),
  title('שלום וברוכים הבאים לשידור', 180, { ...effects, align: 'right', opacity: 0.7 }, -8),
  title('مرحبا بكم في البث المباشر', 350, { ...effects, backgroundOpacity: 0.6 }, 12),
];

/**
 * Has the same ground as the pictures with titles, so that a comparison counts nothing but the
 * titles.
 */
export const drawNoTitles = (): Uint8ClampedArray => pixelsOf(open('#335566'));

/** Draws like an editor or a snapshot: straight onto the picture. */
export const drawTitles = (): Uint8ClampedArray => {
  const context = open('#335566');
  for (const layer of TITLES) drawStillLayer(context, layer, stage);
  return pixelsOf(context);
};

/** Composes like the program: from bitmaps that were drawn once. */
export const composeTitles = (): Uint8ClampedArray => {
  const context = open('#335566');
  for (const layer of TITLES) {
    const drawn = rasterizeLayer(layer, stage);
    // A bitmap brings its own position, because outline, shadow and turn can make it larger than
    // the box of its text. A layer without a bitmap is left out.
    if (drawn) context.drawImage(drawn.bitmap, drawn.x, drawn.y);
  }
  return pixelsOf(context);
};

/**
 * Steps of up to 8 in a color channel count as equal, so slight rounding at soft edges is ignored.
 */
const isApart = (a = 0, b = 0): boolean => Math.abs(a - b) > 8;

/** The share of pixels that a person could tell apart. */
export const difference = (a: Uint8ClampedArray, b: Uint8ClampedArray): number => {
  let different = 0;
  // A pixel takes four values. The fourth, its opacity, is not compared, and one deviating color
  // is enough to count the pixel.
  for (let at = 0; at < a.length; at += 4)
    if (isApart(a[at], b[at]) || isApart(a[at + 1], b[at + 1]) || isApart(a[at + 2], b[at + 2])) different += 1;
  // Multiplying by 4 turns pixels back into values: 9,216 different pixels of 921,600 give 0.01.
  return (different * 4) / a.length;
};

/** The free space on both sides of a white text in its box, in design units. */
export const roomBeside = (content: string, style: Partial<TextStyle>) => {
  const context = open('#000000');
  drawStillLayer(context, title(content, 100, style), stage);
  const pixels = pixelsOf(context);
  // The edges start at the opposite ends, so the first bright pixel sets both. If nothing is
  // drawn, the result is 880 and 780, which no alignment check accepts.
  let left = OUTPUT.width;
  let right = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    // White on black has equal channels, so red is enough. Pixels less than about half covered do
    // not count as text.
    if ((pixels[at] ?? 0) < 128) continue;
    // Four values make one pixel, and the remainder after whole rows is its column.
    const x = (at / 4) % OUTPUT.width;
    left = Math.min(left, x);
    right = Math.max(right, x + 1);
  }
  const scale = OUTPUT.width / 960;
  // A first bright column of 112 is 84 in design units and leaves 4 on the left. A right edge at
  // 1036 is 777 and leaves 3.
  return { left: left / scale - 80, right: 780 - right / scale };
};

/**
 * The place is given in pixels of the output, not in design units.
 */
const colorAt = (context: DrawingContext, x: number, y: number): string =>
  [...context.getImageData(x, y, 1, 1).data].join(' ');

/** A line across the picture, with its middle erased. */
export const eraseOverPicture = () => {
  const context = open('#ff0000');
  // The points are fractions of the picture: the line runs at half height from a tenth to nine
  // tenths of the width, and the eraser crosses it in the middle.
  const points = [
    { x: 0.1, y: 0.5 },
    { x: 0.9, y: 0.5 },
  ];
  const middle = [
    { x: 0.5, y: 0.2 },
    { x: 0.5, y: 0.8 },
  ];
  const strokes = [
    { id: 'a', tool: 'draw' as const, color: '#0000ff', size: 40, points },
    { id: 'b', tool: 'erase' as const, color: '', size: 80, points: middle },
  ];
  drawStillLayer(context, { id: 'strokes', type: 'strokes', z: 0, strokes }, stage);
  // The first point is a quarter of the way across, on the line but away from the eraser. The
  // second is where both strokes meet.
  return { line: colorAt(context, 320, 360), erased: colorAt(context, 640, 360) };
};

/** A picture, red on the left and green on the right, in a box of 200 x 100 at the top left. */
export const placeTwoColors = (rotation: number, isMirrored: boolean, isScaled: boolean) => {
  const source = new OffscreenCanvas(400, 200);
  const colors = source.getContext('2d');
  if (!colors) throw new Error('This browser gives no canvas.');
  colors.fillStyle = '#ff0000';
  colors.fillRect(0, 0, 200, 200);
  colors.fillStyle = '#00ff00';
  colors.fillRect(200, 0, 200, 200);

  // In pixels, this box is 200 x 100 and begins at 100, 100. The source is twice as large, so it
  // has to be scaled.
  const box = { x: 75, y: 75, w: 150, h: 75 };
  const layer: PictureLayer = { id: 'a', type: 'remote', sourceId: 'a', z: 0, rotation, box, isMirrored };
  const placement = placePicture(layer, stage, source);
  if (!placement) throw new Error('The layer stands on the stage.');
  const context = open('#000000');
  // The bitmap is first brought to the size that the placement asks for. The other way passes the
  // full source and a crop that covers all of it.
  if (isScaled) {
    const { w, h } = placement.picture;
    const bitmap = new OffscreenCanvas(w, h);
    bitmap.getContext('2d')?.drawImage(source, 0, 0, w, h);
    drawPicture(context, placement, bitmap);
  } else drawPicture(context, placement, source, { x: 0, y: 0, w: 400, h: 200 });
  // Upright, the picture covers 100 to 300 across and 100 to 200 down; turned by 90 degrees, 150
  // to 250 and 50 to 250. The four points below therefore hit the picture on two sides and the
  // black ground on the other two. Another color gives undefined and fails the comparison.
  const name = (x: number, y: number) =>
    ({ '255 0 0 255': 'red', '0 255 0 255': 'green', '0 0 0 255': 'nothing' })[colorAt(context, x, y)];
  // The center of the box is at 200, 150 of the output.
  return { left: name(130, 150), right: name(270, 150), above: name(200, 80), below: name(200, 220) };
};

/** What is drawn after a turned picture whose bitmap is gone. */
export const drawAfterFailure = () => {
  const context = open('#000000');
  const layer: PictureLayer = {
    id: 'a',
    type: 'screen',
    fill: false,
    sourceId: 'a',
    z: 0,
    rotation: 45,
    box: STAGE_BOX,
  };
  const placement = placePicture(layer, stage, OUTPUT);
  // Drawing a closed bitmap throws, and this happens after the placement has been worked out for a
  // turn of 45 degrees.
  const gone = open('#ffffff').canvas.transferToImageBitmap();
  gone.close();
  let hasFailed = false;
  try {
    if (placement) drawPicture(context, placement, gone);
  } catch {
    hasFailed = true;
  }
  // If the turn were still in effect, this square would land elsewhere and the checked point would
  // stay black.
  context.fillStyle = '#00ff00';
  context.fillRect(0, 0, 10, 10);
  return { hasFailed, color: colorAt(context, 5, 5) };
};

/** A text whose letters, outline and shadow reach over every edge of a box that its line fills. */
export const reachOver = (rotation: number) => {
  const style: TextStyle = {
    ...defaultTextStyle(),
    fontSize: 100,
    lineHeight: 0.7,
    italic: true,
    outlineColor: '#ff0000',
    outlineWidth: 6,
    shadowBlur: 10,
    shadowOffsetX: 12,
    shadowOffsetY: 12,
  };
  const upright = open('#ffffff');
  // The height of 70 is the font size of 100 times the line height of 0.7, so one line fills the
  // box. The width is generous for measuring and is then cut to the measured text.
  const room = { x: 300, y: 200, w: 900, h: 70 };
  const { textWidth } = measureTextSource(upright, { box: room, content: 'ÅfjÅ', style });
  const box = { ...room, w: Math.ceil(textWidth) };
  const text = { id: 'a', type: 'text', z: 0, transparent: true, box, content: 'ÅfjÅ', style } as const;
  drawStillLayer(upright, { ...text, rotation: 0 }, stage);
  // On white, a value below 200 in any channel means that something was drawn; the red outline
  // counts through its green and blue. A strip at 188 with a height of 10 becomes row 251 and 13
  // rows.
  const isDrawn = (x: number, y: number, w: number, h: number) => {
    const scale = OUTPUT.width / 960;
    const [left = 0, top = 0, width = 0, height = 0] = [x, y, w, h].map((length) => Math.round(length * scale));
    return upright.getImageData(left, top, width, height).data.some((value) => value < 200);
  };
  const drawn = open('#ffffff');
  drawStillLayer(drawn, { ...text, rotation }, stage);
  const composed = open('#ffffff');
  // The bitmap must be large enough for everything that direct drawing puts outside the box.
  // Whatever it cuts off appears as a difference between the two pictures.
  const bitmap = rasterizeLayer({ ...text, rotation }, stage);
  if (bitmap) composed.drawImage(bitmap.bitmap, bitmap.x, bitmap.y);
  // The strips lie outside the box and keep 2 units away from its edges, so that letters merely
  // touching an edge do not count as reaching over it.
  return {
    above: isDrawn(box.x, box.y - 12, box.w, 10),
    below: isDrawn(box.x, box.y + box.h + 2, box.w, 10),
    left: isDrawn(box.x - 6, box.y, 4, box.h),
    right: isDrawn(box.x + box.w + 2, box.y, 10, box.h),
    leftOut: difference(pixelsOf(drawn), pixelsOf(composed)),
  };
};
