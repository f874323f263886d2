import {
  type Box,
  centreOf,
  clamp,
  type FrameSide,
  fromBoxAxes,
  type ResizeHandle,
  type Size,
} from '../../composition';
import { scaledBox } from '../pane';

/** The places of the selection's marks and controls, in pixels of the pane unless a name says otherwise. */

const ROTATE_HANDLE_ROOM_PX = 48;
const BRING_BACK_INSET = 14;
const BRING_BACK_ROOM = 48;

export const isUprightRotation = (degrees: number): boolean =>
  Math.abs(degrees - Math.round(degrees / 360) * 360) <= 0.01;

/** The side where the rotate handle and the caption can be seen: the canvas cuts off everything outside it. */
export const sideWithRoom = (box: Box, rotation: number, { width, height }: Size): 'above' | 'below' | 'inside' => {
  const centre = centreOf(box);
  const hasRoom = (direction: number) => {
    const reach = fromBoxAxes(0, direction * (box.h / 2 + ROTATE_HANDLE_ROOM_PX), rotation);
    const x = centre.x + reach.x;
    const y = centre.y + reach.y;
    return x >= 0 && x <= width && y >= 0 && y <= height;
  };
  if (hasRoom(-1)) return 'above';
  return hasRoom(1) ? 'below' : 'inside';
};

type DistanceMarker = { side: FrameSide; text: string; line: Box; label: { x: number; y: number } };

/**
 * The distances from the edges of a box to the edges of the frame, in pixels of the output. `box` is in design units. An
 * edge that lies on the frame's edge has no marker.
 */
export const distanceMarkers = (box: Box, frame: Size, scale: number, outputScale: number): DistanceMarker[] => {
  const gaps: [FrameSide, number][] = [
    ['left', box.x],
    ['right', frame.width - box.x - box.w],
    ['top', box.y],
    ['bottom', frame.height - box.y - box.h],
  ];
  const width = frame.width * scale;
  const height = frame.height * scale;
  const centre = centreOf(box);
  // On the side of the rotate handle, the label of a short distance moves aside.
  const room = sideWithRoom(scaledBox(box, scale), 0, { width, height });
  const besideHandle = { above: 'top', below: 'bottom', inside: undefined }[room];
  return gaps.flatMap(([side, gap]) => {
    if (Math.round(gap) === 0) return [];
    const text = `${Math.round(gap * outputScale)} px`;
    const length = Math.max(0, gap * scale);
    const line =
      side === 'left' || side === 'right'
        ? { x: side === 'left' ? 0 : width - length, y: centre.y * scale, w: length, h: 0 }
        : { x: centre.x * scale, y: side === 'top' ? 0 : height - length, w: 0, h: length };
    const halfLabel = (text.length * 6 + 6) / 2;
    let { x, y } = centreOf(line);
    if (side === besideHandle && length / 2 < ROTATE_HANDLE_ROOM_PX + 8) {
      x += halfLabel + 14;
      y += side === 'top' ? -10 : 10;
    }
    const label = { x: clamp(x, halfLabel, width - halfLabel), y: clamp(y, 8, height - 8) };
    return { side, text, line, label };
  });
};

export const bringBackPlace = (box: Box, edge: FrameSide, { width, height }: Size) => {
  const { x, y } = centreOf(box);
  return edge === 'left' || edge === 'right'
    ? { [edge]: BRING_BACK_INSET, top: clamp(y, BRING_BACK_ROOM, height - BRING_BACK_ROOM) }
    : { [edge]: BRING_BACK_INSET, left: clamp(x, BRING_BACK_ROOM, width - BRING_BACK_ROOM) };
};

/** Clockwise from the top. */
export const HANDLES = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'] as const satisfies ResizeHandle[];
const CURSORS = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'];

/** The cursor that points in the direction in which the handle of a rotated box pulls. */
export const cursorOf = (handle: ResizeHandle, rotation: number) =>
  CURSORS.at((HANDLES.indexOf(handle) + Math.round(rotation / 45)) % CURSORS.length);

const HALF_HANDLE = 6;

/** How far the handles on each side of an upright box move inwards, so that the canvas does not cut them in half. */
export const handleInsets = ({ x, y, w, h }: Box, { width, height }: Size): string =>
  [y, width - x - w, height - y - h, x]
    .map((gap) => `${gap < -1 ? 0 : clamp(HALF_HANDLE - gap, 0, HALF_HANDLE)}px`)
    .join(' ');
