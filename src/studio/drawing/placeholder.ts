/*
 * Fills a box with opaque black and centres a crossed-out monitor over a line of text.
 * `placeholderMetrics` derives the sizes from the box's shorter side, and the drawing stacks icon,
 * gap and text from them.
 */
import type { Box } from '../composition';
import { type DrawingContext, keepingState } from './context';

/** A monitor that is crossed out, on a grid of 24 units. */
const MONITOR_OFF = [
  'M17 17H4a2 2 0 0 1-2-2V5c0-1.5 1-2 1-2',
  'M22 15V5a2 2 0 0 0-2-2H9',
  'M8 21h8',
  'M12 17v4',
  'M2 2l20 20',
].join(' ');

export const placeholderMetrics = ({ w, h }: Box) => {
  // A side of 1080 gives an icon of 130 and text of 38 pixels; a side of 200 would give text of 7,
  // so 12 is used.
  const side = Math.max(1, Math.min(w, h));
  return {
    iconSize: Math.round(side * 0.12),
    fontSize: Math.max(12, Math.round(side * 0.035)),
    gap: Math.round(side * 0.035),
  };
};

/** The picture of an empty program. */
export const drawNothingSharedPlaceholder = (context: DrawingContext, box: Box): void => {
  const { iconSize, fontSize, gap } = placeholderMetrics(box);
  const centreX = box.x + box.w / 2;
  const top = box.y + (box.h - (iconSize + gap + fontSize)) / 2;
  keepingState(context, () => {
    context.fillStyle = '#000000';
    context.fillRect(box.x, box.y, box.w, box.h);
    // Set after the fill, so that the black stays opaque.
    context.globalAlpha = 0.7;

    // The icon's shift and scale must end before the text is placed in the context's own units.
    keepingState(context, () => {
      context.translate(centreX - iconSize / 2, top);
      context.scale(iconSize / 24, iconSize / 24);
      context.strokeStyle = '#ffffff';
      context.lineWidth = 2;
      context.lineCap = 'round';
      context.lineJoin = 'round';
      context.stroke(new Path2D(MONITOR_OFF));
    });

    context.font = `600 ${fontSize}px "Inter Variable", Inter, "Segoe UI", Arial, sans-serif`;
    context.fillStyle = '#ffffff';
    context.textAlign = 'center';
    context.textBaseline = 'top';
    context.fillText('Nothing shared yet', centreX, top + iconSize + gap);
  });
};
