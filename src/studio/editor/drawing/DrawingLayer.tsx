/*
 * Draws the operator's strokes on a canvas and records new ones from the pointer. A press opens a
 * stroke in a ref, moves add points to it, and an animation frame paints what is new. When the
 * pointer is released, cancelled or leaves, the stroke goes to the shared state through an action.
 * The open stroke is not React state, so adding a point causes no render. Points are fractions of
 * the pane, so a stroke can be drawn again at another size.
 */
import { type PointerEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { clamp, type DrawingStroke } from '../../composition';
import {
  type DrawingContext,
  drawStrokes,
  isTranslucentStroke,
  stillContextOf,
  strokeScaleFor,
  strokeStyleFor,
  wholeOf,
} from '../../drawing';
import { type StudioState, useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { usePane } from '../pane';

type Point = DrawingStroke['points'][number];
/** `drawn` is the number of its points that are on the canvas already. */
type OpenStroke = { stroke: DrawingStroke; scene: string; pointerId: number; drawn: number; pendingFrame?: number };

/**
 * Points are exact to a fifth of a pixel of the output. With all their digits, 400 strokes would not fit into the
 * storage.
 */
const PRECISION = 10_000;

/**
 * Clamps first, then rounds: 0.123456 becomes 0.1235, and 1.2 becomes 1.
 */
const held = (fraction: number) => Math.round(clamp(fraction, 0, 1) * PRECISION) / PRECISION;
/**
 * Needs the raw fractions, because after `held` no point lies outside.
 */
const isOutside = ({ x, y }: Point) => x < 0 || x > 1 || y < 0 || y > 1;

const newStroke = (tool: DrawingStroke['tool'], state: StudioState, { x, y }: Point): DrawingStroke => ({
  id: `stroke-${Date.now()}-${Math.random().toString(16).slice(2)}`,
  tool,
  color: state.drawingColor,
  size: state.drawingSize,
  ...(tool === 'draw' && { brush: state.drawingBrush }),
  points: [{ x: held(x), y: held(y) }],
});

const addStrokes = (context: DrawingContext, strokes: readonly DrawingStroke[]) =>
  drawStrokes(context, strokes, wholeOf(context.canvas));

const redraw = (context: DrawingContext, strokes: readonly DrawingStroke[]) => {
  context.reset();
  addStrokes(context, strokes);
};

/** Lies over all sources, and takes the pointer while a drawing tool is chosen. */
export const DrawingLayer = () => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const ring = useRef<HTMLElement>(null);
  const open = useRef<OpenStroke>(undefined);
  const store = useStudioStore();
  const actions = useCanvas().actions;
  const { place, pixelRatio, origin } = usePane();
  const tool = useStudio((state) => state.drawingTool);
  const size = useStudio((state) => state.drawingSize);
  const strokes = useStudio((state) => state.drawingStrokes);
  const scene = useStudio((state) => `${state.system} ${state.activeScene}`);
  // In device pixels: a pane 800 wide at a ratio of 1.5 gets a canvas of 1200. The canvas keeps at
  // least one pixel if the pane has no size.
  const width = Math.max(1, Math.round(place.width * pixelRatio));
  const height = Math.max(1, Math.round(place.height * pixelRatio));

  // Setting the size empties a canvas, so the strokes are drawn after it, and before the browser
  // paints.
  useLayoutEffect(() => {
    const context = stillContextOf(canvas.current);
    if (!context) return;
    Object.assign(context.canvas, { width, height });
    // An unfinished stroke does not continue in another scene.
    if (open.current?.scene !== scene) open.current = undefined;
    // The open stroke is not among the stored ones yet, and without it a resize would wipe what is
    // being drawn.
    redraw(context, open.current ? [...strokes, open.current.stroke] : strokes);
  }, [strokes, width, height, scene]);
  useEffect(() => () => cancelAnimationFrame(open.current?.pendingFrame ?? 0), []);

  const drawNewPoints = (drawing: OpenStroke) => {
    const { stroke, drawn } = drawing;
    const context = stillContextOf(canvas.current);
    // The stroke may have ended, or its scene may have gone, since this frame was requested.
    if (!context || open.current !== drawing) return;
    // Translucent pieces would add up where they overlap, so such a stroke is drawn again in one
    // piece, over freshly drawn stored strokes. An opaque one gets its new part only, from the
    // last drawn point on, so that the line has no gap: with 5 of 8 points drawn, slice(4) gives
    // points 5 to 8.
    if (isTranslucentStroke(stroke)) redraw(context, [...store.getState().drawingStrokes, stroke]);
    else addStrokes(context, [{ ...stroke, points: stroke.points.slice(drawn - 1) }]);
    drawing.drawn = stroke.points.length;
    drawing.pendingFrame = undefined;
  };

  // With the corner at 100 and a pane 800 wide, a clientX of 300 gives 0.25.
  const pointsOf = (samples: readonly { clientX: number; clientY: number }[]): Point[] => {
    const corner = origin();
    return samples.map(({ clientX, clientY }) => ({
      x: (clientX - corner.x) / place.width,
      y: (clientY - corner.y) / place.height,
    }));
  };

  const start = (press: PointerEvent<HTMLElement>) => {
    const [point] = pointsOf([press]);
    // A second finger or button does not disturb a stroke that is open.
    if (tool === 'select' || press.button !== 0 || open.current || !point) return;
    press.preventDefault();
    press.currentTarget.setPointerCapture(press.pointerId);
    const stroke = newStroke(tool, store.getState(), point);
    // The first point counts as drawn, so no frame is requested until a second one arrives.
    open.current = { stroke, scene, pointerId: press.pointerId, drawn: 1 };
  };

  const finish = ({ pointerId }: PointerEvent) => {
    const drawing = open.current;
    if (drawing?.pointerId !== pointerId) return;
    // Cleared before the action, so that the redraw for the new list does not add the same stroke
    // a second time.
    open.current = undefined;
    cancelAnimationFrame(drawing.pendingFrame ?? 0);
    // A click without movement draws nothing.
    if (drawing.stroke.points.length > 1) actions.addDrawingStroke(drawing.stroke);
  };

  const move = (event: PointerEvent) => {
    const { offsetX, offsetY } = event.nativeEvent;
    ring.current?.style.setProperty('translate', `${offsetX}px ${offsetY}px`);
    const drawing = open.current;
    if (drawing?.pointerId !== event.pointerId) return;
    const { points } = drawing.stroke;
    // The browser may merge several movements into one event. Reading them all keeps a fast curve
    // round; without them the event itself is the one sample.
    const samples = event.nativeEvent.getCoalescedEvents?.() ?? [];
    for (const point of pointsOf(samples.length > 0 ? samples : [event])) {
      const [x, y] = [held(point.x), held(point.y)];
      const last = points.at(-1);
      // A pen that only changes its pressure also counts as moved.
      if (x !== last?.x || y !== last.y) points.push({ x, y });
      // A captured pointer does not report that it leaves.
      if (isOutside(point)) return finish(event);
    }
    // Further moves before the next frame just add points, as one request is pending already.
    if (points.length > drawing.drawn) drawing.pendingFrame ??= requestAnimationFrame(() => drawNewPoints(drawing));
  };

  const { lineWidth: eraserWidth } = strokeStyleFor({ tool: 'erase', size }, strokeScaleFor(place.width));
  return (
    <div className="drawing" data-tool={tool}>
      <canvas
        ref={canvas}
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={finish}
        onPointerCancel={finish}
        onPointerLeave={finish}
      />
      {tool === 'erase' && <i ref={ring} className="drawing__ring" style={{ width: eraserWidth }} />}
    </div>
  );
};
