/*
 * Paints the tile of a guest who shows no video, and the name label and border of a tile. Pure
 * functions first derive sizes from the box, and the drawing functions then use them, so that
 * everything grows with the tile but stays above a minimum. Text is measured with the font that
 * the context has at that moment, so the font is set before a text is shortened. The inner helpers
 * leave their colours, font and alignment behind; the exported drawing functions wrap them in
 * `keepingState`.
 */
import { cutText } from '../../cutText';
import { withEmoji } from '../../emojiFont';
import { type Box, centreOf } from '../composition';
import { type DrawingContext, keepingState } from './context';
import { detectTextDirection } from './textDirection';

export type GuestTile = {
  name: string;
  /** The plain tile of a webinar's stage. */
  nameOnly: boolean;
  picture?: { image: CanvasImageSource; width: number; height: number };
};

/**
 * Letters have a minimum size. So a tile is always drawn as for a large output and then scaled, and looks the same in
 * all.
 */
const DRAWN_SCALE = 2;

/** Draws into a tile at `place`. `size` is the tile's size in design units. */
export const drawInTile = (context: DrawingContext, place: Box, size: Pick<Box, 'w' | 'h'>, draw: (box: Box) => void) =>
  keepingState(context, () => {
    // A tile of 320 x 180 units is drawn in a box of 640 x 360. For a place 960 pixels wide, the
    // scale is then 960 / 640 = 1.5.
    const w = size.w * DRAWN_SCALE;
    const h = size.h * DRAWN_SCALE;
    context.translate(place.x, place.y);
    // The axes are scaled separately, so a place of another shape than `size` stretches the
    // drawing.
    context.scale(place.w / w, place.h / h);
    draw({ x: 0, y: 0, w, h });
  });

const FAMILIES = 'Inter, Heebo, system-ui, sans-serif';

/** The first letters of the first and the last word. Arabic letters would join to a word, so there is only the first. */
export const nameInitials = (name: string): string => {
  // Words without a letter, such as numbers or emoji, do not count: "Ann Lee 2" gives "AL". A name
  // without such a word gets a question mark.
  const words = name.split(/\s+/).filter((word) => /\p{L}/u.test(word));
  const first = words[0];
  if (!first) return '?';
  const last = words.length > 1 && !/\p{Script=Arabic}/u.test(first) ? words.at(-1) : undefined;
  return [first, last]
    .map((word) => /\p{L}/u.exec(word ?? '')?.[0] ?? '')
    .join('')
    .toUpperCase();
};

/**
 * Stacks the circle, a gap and the name, and centres them vertically as one block. For 640 x 360,
 * the diameter is 144, the name size 24 and the gap 19, so the block is 187 high and starts 86.5
 * below the top.
 */
export const remoteTileLayout = ({ x, y, w, h }: Box) => {
  const diameter = Math.max(28, Math.round(Math.min(w, h) * 0.4));
  const nameSize = Math.max(11, Math.round(diameter * 0.17));
  const gap = Math.round(nameSize * 0.8);
  const top = y + (h - (diameter + gap + nameSize)) / 2;
  return {
    centre: { x: x + w / 2, y: top + diameter / 2 },
    radius: diameter / 2,
    nameSize,
    nameY: top + diameter + gap + nameSize / 2,
    nameWidth: w * 0.88,
  };
};

/**
 * Set the context's font first, because the widths depend on it. The text is cut from its end
 * until it fits together with the ellipsis. If not even one character fits, the last one is kept,
 * so the result can be wider than `maxWidth`.
 */
export const ellipsizeText = (context: DrawingContext, text: string, maxWidth: number): string => {
  if (context.measureText(text).width <= maxWidth) return text;
  let kept = text;
  let shorter = text;
  while (shorter && context.measureText(`${shorter}…`).width > maxWidth) {
    kept = shorter;
    shorter = cutText(kept, kept.length - 1);
  }
  return `${(shorter || kept).trimEnd()}…`;
};

const writeCentred = (
  context: DrawingContext,
  font: { weight: number; size: number },
  text: string,
  x: number,
  y: number,
  maxWidth = Number.POSITIVE_INFINITY,
): void => {
  // The font has to be set before `ellipsizeText` measures the text below.
  context.font = withEmoji(`${font.weight} ${font.size}px ${FAMILIES}`);
  context.fillStyle = '#ffffff';
  context.direction = detectTextDirection(text);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText(ellipsizeText(context, text, maxWidth), x, y);
};

const drawNameOnly = (context: DrawingContext, box: Box, name: string): void => {
  context.fillStyle = '#000000';
  context.fillRect(box.x, box.y, box.w, box.h);
  const size = Math.max(12, Math.round(Math.min(box.w, box.h) * 0.11));
  const { x, y } = centreOf(box);
  writeCentred(context, { weight: 600, size }, name || 'Guest', x, y, box.w * 0.86);
};

type Circle = { centre: { x: number; y: number }; radius: number };

const drawAvatarPicture = (
  context: DrawingContext,
  { centre, radius }: Circle,
  { image, width, height }: NonNullable<GuestTile['picture']>,
): void => {
  // The larger ratio makes the picture cover the whole circle, and what sticks out is cut off. For
  // a radius of 72, a picture of 400 x 200 is scaled by 144 / 200 = 0.72 to 288 x 144.
  const scale = Math.max((radius * 2) / (width || 1), (radius * 2) / (height || 1));
  const w = (width || 1) * scale;
  const h = (height || 1) * scale;
  keepingState(context, () => {
    // Clips to the circle that `drawAvatar` has just put on the path. `keepingState` lifts the
    // clip again, or it would cut off the outer half of the outline.
    context.clip();
    context.drawImage(image, centre.x - w / 2, centre.y - h / 2, w, h);
  });
};

const drawAvatar = (context: DrawingContext, box: Box, name: string, { picture }: GuestTile): void => {
  const { centre, radius, nameSize, nameY, nameWidth } = remoteTileLayout(box);
  const backdrop = context.createLinearGradient(0, box.y, 0, box.y + box.h);
  backdrop.addColorStop(0, '#1d1828');
  backdrop.addColorStop(1, '#0e0b14');
  context.fillStyle = backdrop;
  context.fillRect(box.x, box.y, box.w, box.h);

  context.beginPath();
  context.arc(centre.x, centre.y, radius, 0, Math.PI * 2);
  if (picture) {
    drawAvatarPicture(context, { centre, radius }, picture);
  } else {
    context.fillStyle = '#6420b8';
    context.fill();
    const size = Math.round(radius * 0.72);
    writeCentred(context, { weight: 700, size }, nameInitials(name), centre.x, centre.y + 1);
  }
  context.strokeStyle = 'rgba(255, 255, 255, 0.22)';
  context.lineWidth = Math.max(1.5, radius * 0.04);
  // The path is still the circle: neither restoring the context nor drawing text or a picture
  // changes it.
  context.stroke();
  if (name) writeCentred(context, { weight: 600, size: nameSize }, name, centre.x, nameY, nameWidth);
};

/** A guest whose camera is off: the picture or the initials, and the name. */
export const drawRemoteNameTile = (context: DrawingContext, box: Box, tile: GuestTile): void => {
  // A name of spaces counts as empty: the plain tile then says "Guest", and the other one shows a
  // question mark and no name.
  const name = tile.name.trim();
  keepingState(context, () =>
    tile.nameOnly ? drawNameOnly(context, box, name) : drawAvatar(context, box, name, tile),
  );
};

/**
 * For 640 x 360, the font size is 20, the padding 7 and the margin 9, which leaves 640 - 18 - 14 =
 * 608 for the text.
 */
export const nameLabelMetrics = (box: Box) => {
  const side = Math.min(box.w, box.h);
  const fontSize = Math.max(14, Math.round(side * 0.055));
  const padding = Math.round(fontSize * 0.35);
  const margin = Math.round(side * 0.025);
  return {
    fontSize,
    padding,
    margin,
    radius: Math.max(2, Math.round(side / 180)),
    maxTextWidth: Math.max(20, box.w - 2 * margin - 2 * padding),
  };
};

export const drawNameLabel = (context: DrawingContext, box: Box, name: string): void => {
  const trimmed = name.trim();
  if (!trimmed) return;
  const { fontSize, padding, margin, radius, maxTextWidth } = nameLabelMetrics(box);
  keepingState(context, () => {
    context.font = withEmoji(`700 ${fontSize}px ${FAMILIES}`);
    context.direction = detectTextDirection(trimmed);
    const text = ellipsizeText(context, trimmed, maxTextWidth);
    // Measures the shortened text, so the label is only as wide as what it shows.
    const width = Math.ceil(context.measureText(text).width) + 2 * padding;
    const height = fontSize + 2 * padding;
    const x = box.x + margin;
    const y = box.y + box.h - margin - height;
    context.beginPath();
    context.roundRect(x, y, width, height, radius);
    context.fillStyle = '#000000';
    context.fill();
    context.fillStyle = '#ffffff';
    // The text starts at the left padding in both writing directions, because `x` is its left
    // edge.
    context.textAlign = 'left';
    context.textBaseline = 'middle';
    context.fillText(text, x + padding, y + height / 2 + 1);
  });
};

/**
 * Each edge may lie up to 2 units inside the frame, so rounding does not make a full tile look
 * like a smaller one. A tile that reaches beyond the frame covers it, too.
 */
export const tileCoversFrame = (tile: Box, frame: Box): boolean =>
  tile.x <= frame.x + 2 &&
  tile.y <= frame.y + 2 &&
  tile.x + tile.w >= frame.x + frame.w - 2 &&
  tile.y + tile.h >= frame.y + frame.h - 2;

/**
 * A frame whose shorter side is 720 gets a width of 1, and one of 1080 gets 2, rounded from 1.5.
 */
export const tileBorderWidth = ({ w, h }: Box): number => Math.max(1, Math.round(Math.min(w, h) / 720));

/** Returns false if the tile needs no border. */
export const drawTileBorder = (context: DrawingContext, tile: Box, frame: Box): boolean => {
  if (tileCoversFrame(tile, frame)) return false;
  const width = tileBorderWidth(frame);
  keepingState(context, () => {
    context.strokeStyle = '#343948';
    context.lineWidth = width;
    // A stroke is centred on its path. Moving the path inwards by half the width keeps the whole
    // border inside the tile.
    context.strokeRect(tile.x + width / 2, tile.y + width / 2, tile.w - width, tile.h - width);
  });
  return true;
};
