import { withEmoji } from '../../emojiFont';
import { type Box, centreOf, clamp, solidBox, type TextStyle, toBoxAxes } from '../composition';
import { type DrawingContext, drawOnOwnLayer, keepingState, turnAbout } from './context';
import { resolveTextDirection } from './textDirection';
import { layoutTextBlock, type MeasureText, type TextLayout, type TextLine, textFontString } from './textLayout';

/** A text in its box, in design units. */
export type TextToDraw = { box: Box; rotation?: number; content: string; style: TextStyle };

const HEX_COLOR = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;

export const colorWithAlpha = (color: string, alpha: number): string => {
  const opacity = Number.isFinite(alpha) ? clamp(alpha, 0, 1) : 0;
  const text = color.trim();
  if (HEX_COLOR.test(text)) {
    const digits = text.length === 4 ? text.slice(1).replace(/./g, '$&$&') : text.slice(1);
    const channels = [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
    return `rgba(${channels.join(', ')}, ${opacity})`;
  }
  return opacity < 1 && /^rgb\(/i.test(text) ? `rgba(${text.slice(4, -1)}, ${opacity})` : text;
};

/** Scripts with joined letters get no letter spacing. */
const JOINED_LETTERS = /\p{Script=Arabic}|\p{Script=Syriac}|\p{Script=Nko}|\p{Script=Mongolian}/u;

/** The browser's measure includes the letter spacing after the last letter, which takes no room in a line. */
const measureWith =
  (context: DrawingContext, letterSpacing: number): MeasureText =>
  (text) => {
    const { width } = context.measureText(text);
    return text === '' || JOINED_LETTERS.test(text) ? width : width - letterSpacing;
  };

const layOut = (context: DrawingContext, { content, style, box }: TextToDraw): TextLayout => {
  context.font = withEmoji(textFontString(style));
  context.letterSpacing = `${style.letterSpacing}px`;
  context.direction = resolveTextDirection(style, content);
  context.textBaseline = 'alphabetic';
  context.textAlign = 'left';
  return layoutTextBlock({ content, style, box, measure: measureWith(context, style.letterSpacing) });
};

/** The layout that `drawTextSource` would draw, for fitting a box to its text. */
export const measureTextSource = (context: DrawingContext, text: TextToDraw): TextLayout =>
  keepingState(context, () => layOut(context, text));

/** If a box is too low for its text, the text ends with the last line whose baseline is inside. */
const shownLines = ({ lines }: TextLayout, { y, h }: Box): TextLine[] =>
  lines.filter((line, index) => line.text !== '' && (index === 0 || line.y <= y + h));

/** How far a blur reaches visibly, as a multiple of its size. */
const BLUR_REACH = 1.5;

/**
 * The area that a text covers before it is rotated, in design units: outlines, shadows, slanted letters and accents
 * reach beyond the box in which the lines are laid out.
 */
export const textCover = (context: DrawingContext, text: TextToDraw): Box =>
  keepingState(context, () => {
    const { style } = text;
    const box = solidBox(text.box);
    let left = box.x;
    let top = box.y;
    let right = box.x + box.w;
    let bottom = box.y + box.h;
    const cover = (x: number, y: number, metrics: TextMetrics, reach: number) => {
      left = Math.min(left, x - metrics.actualBoundingBoxLeft - reach);
      top = Math.min(top, y - metrics.actualBoundingBoxAscent - reach);
      right = Math.max(right, x + metrics.actualBoundingBoxRight + reach);
      bottom = Math.max(bottom, y + metrics.actualBoundingBoxDescent + reach);
    };
    for (const { text: words, direction, x, y } of shownLines(layOut(context, { ...text, box }), box)) {
      context.direction = direction;
      const metrics = context.measureText(words);
      cover(x, y, metrics, style.outlineWidth);
      if (!hasShadow(style)) continue;
      const reach = style.outlineWidth + style.shadowBlur * BLUR_REACH;
      cover(x + style.shadowOffsetX, y + style.shadowOffsetY, metrics, reach);
    }
    return { x: left, y: top, w: right - left, h: bottom - top };
  });

const hasShadow = ({ shadowBlur, shadowOffsetX, shadowOffsetY }: TextStyle): boolean =>
  shadowBlur > 0 || shadowOffsetX !== 0 || shadowOffsetY !== 0;

/** The browser does not rotate or scale shadows with the drawing. */
const castShadow = (context: DrawingContext, { style, rotation = 0 }: TextToDraw, scale: number): void => {
  const offset = toBoxAxes(style.shadowOffsetX * scale, style.shadowOffsetY * scale, -rotation);
  context.shadowColor = style.shadowColor;
  context.shadowBlur = style.shadowBlur * scale;
  context.shadowOffsetX = offset.x;
  context.shadowOffsetY = offset.y;
};

const drawBlock = (context: DrawingContext, text: TextToDraw, scale: number): void => {
  const { style } = text;
  const layout = layOut(context, text);
  const { background } = layout;
  const lines = shownLines(layout, text.box);
  if (background) {
    context.fillStyle = colorWithAlpha(style.backgroundColor, style.backgroundOpacity);
    context.fillRect(background.x, background.y, background.w, background.h);
  }
  if (hasShadow(style)) castShadow(context, text, scale);
  if (style.outlineWidth > 0) {
    context.strokeStyle = style.outlineColor;
    context.lineWidth = style.outlineWidth * 2;
    context.lineJoin = 'round';
    for (const line of lines) {
      context.direction = line.direction;
      context.strokeText(line.text, line.x, line.y);
    }
    // The outline has cast the shadow already.
    context.shadowColor = 'transparent';
  }
  context.fillStyle = style.color;
  for (const line of lines) {
    context.direction = line.direction;
    context.fillText(line.text, line.x, line.y);
  }
};

/**
 * Draws a text at `scale` pixels per design unit, from the context's origin. Returns false if there was nothing to
 * draw.
 */
export const drawTextSource = (context: DrawingContext, source: TextToDraw, scale = 1): boolean => {
  if (source.content.trim() === '') return false;
  const text = { ...source, box: solidBox(source.box) };
  const { rotation = 0, style } = text;
  try {
    keepingState(context, () => {
      context.scale(scale, scale);
      turnAbout(context, centreOf(text.box), rotation);
      if (style.opacity < 1) drawOnOwnLayer(context, style.opacity, (layer) => drawBlock(layer, text, scale));
      else drawBlock(context, text, scale);
    });
    return true;
  } catch {
    return false;
  }
};
