import type { Box, DrawingBrush, DrawingStroke } from '../composition';
import { type DrawingContext, keepingState } from './context';

export const DRAWING_BRUSHES: readonly { id: DrawingBrush; label: string; title: string }[] = [
  { id: 'pen', label: 'Pen', title: 'Pen: a solid line' },
  { id: 'marker', label: 'Marker', title: 'Marker: a wide see-through line, to highlight' },
  { id: 'pencil', label: 'Pencil', title: 'Pencil: a thin soft line, to write and sketch' },
];

type BrushStyle = { widthFactor: number; alpha: number; cap: CanvasLineCap };

export const BRUSH_STYLES: Readonly<Record<DrawingBrush, BrushStyle>> = {
  pen: { widthFactor: 1, alpha: 1, cap: 'round' },
  marker: { widthFactor: 2.5, alpha: 0.45, cap: 'square' },
  pencil: { widthFactor: 0.5, alpha: 0.85, cap: 'round' },
};

const FALLBACK_COLOR = '#b980ff';
/** Brush sizes are given for a canvas of this width. */
const BRUSH_CANVAS_WIDTH = 960;

export const strokeScaleFor = (canvasWidth: number): number => canvasWidth / BRUSH_CANVAS_WIDTH;

export const normalizeBrush = (brush: unknown): DrawingBrush =>
  brush === 'marker' || brush === 'pencil' ? brush : 'pen';

type Brushed = Pick<DrawingStroke, 'tool' | 'size'> & { brush?: unknown };

export const strokeStyleFor = ({ tool, brush, size }: Brushed, scale = 1) => {
  if (tool === 'erase')
    return { lineWidth: Math.max(1, size * scale), alpha: 1, cap: 'round', composite: 'destination-out' } as const;
  const { widthFactor, alpha, cap } = BRUSH_STYLES[normalizeBrush(brush)];
  return { lineWidth: Math.max(1, size * widthFactor * scale), alpha, cap, composite: 'source-over' } as const;
};

/** A translucent stroke is redrawn as a whole for each new point: separate pieces would darken where they overlap. */
export const isTranslucentStroke = (stroke: Brushed): boolean => strokeStyleFor(stroke).alpha < 1;

export const applyStrokeStyle = (
  context: DrawingContext,
  stroke: Brushed & { color?: string },
  scale = 1,
  color = FALLBACK_COLOR,
): void => {
  const { lineWidth, alpha, cap, composite } = strokeStyleFor(stroke, scale);
  context.lineCap = cap;
  context.lineJoin = 'round';
  context.lineWidth = lineWidth;
  context.globalCompositeOperation = composite;
  context.globalAlpha = alpha;
  context.strokeStyle = stroke.color || color;
};

const DOT_LENGTH = 0.0001;

/** `frame` is in pixels. The canvas must hold only strokes, because the eraser removes everything on it. */
export const drawStrokes = (context: DrawingContext, strokes: readonly DrawingStroke[], frame: Box): void => {
  keepingState(context, () => {
    for (const stroke of strokes) {
      const [first, ...others] = stroke.points;
      if (!first) continue;
      applyStrokeStyle(context, stroke, strokeScaleFor(frame.w));
      context.beginPath();
      context.moveTo(frame.x + first.x * frame.w, frame.y + first.y * frame.h);
      // The browser draws no line of length 0, so a dot is a very short one.
      const drawn = others.length > 0 ? others : [{ x: first.x + DOT_LENGTH, y: first.y }];
      for (const { x, y } of drawn) context.lineTo(frame.x + x * frame.w, frame.y + y * frame.h);
      context.stroke();
    }
  });
};

type Points = DrawingStroke['points'];

/** In thousandths of the frame: half a pixel of the output. */
const NEEDLESS_WITHIN = 0.25;

/** Removes points that lie on the line between their neighbours. A stroke drawn by hand has hundreds of them. */
export const withoutNeedlessPoints = (points: Points): Points => {
  const first = points[0];
  const last = points.at(-1);
  if (!first || !last || points.length < 3) return points;
  const dx = last.x - first.x;
  const dy = last.y - first.y;
  const length = dx * dx + dy * dy;
  let farthest = { at: 0, distance: 0 };
  for (const [at, { x, y }] of points.entries()) {
    const along = length > 0 ? Math.min(1, Math.max(0, ((x - first.x) * dx + (y - first.y) * dy) / length)) : 0;
    const distance = Math.hypot(x - first.x - along * dx, y - first.y - along * dy) * 1000;
    if (distance > farthest.distance) farthest = { at, distance };
  }
  if (farthest.distance <= NEEDLESS_WITHIN) return [first, last];
  const before = withoutNeedlessPoints(points.slice(0, farthest.at + 1));
  return [...before.slice(0, -1), ...withoutNeedlessPoints(points.slice(farthest.at))];
};

/** The pixels of a frame that strokes can touch, so that a small drawing does not cost a whole picture. */
export const boundsOfStrokes = (strokes: readonly DrawingStroke[], frame: Box): Box => {
  let left = Infinity;
  let top = Infinity;
  let right = -Infinity;
  let bottom = -Infinity;
  for (const stroke of strokes) {
    // Square ends reach out by the diagonal of half the width.
    const reach = strokeStyleFor(stroke, strokeScaleFor(frame.w)).lineWidth;
    for (const { x, y } of stroke.points) {
      left = Math.min(left, frame.x + x * frame.w - reach);
      top = Math.min(top, frame.y + y * frame.h - reach);
      right = Math.max(right, frame.x + x * frame.w + reach);
      bottom = Math.max(bottom, frame.y + y * frame.h + reach);
    }
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
};
