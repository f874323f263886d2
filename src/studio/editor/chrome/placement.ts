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

/** Where the marks and controls of the selection stand. Unless a name says otherwise, in pixels of the pane. */

const ROTATE_HANDLE_ROOM_PX = 48;
const BRING_BACK_INSET = 14;
const BRING_BACK_ROOM = 48;

export const isUprightRotation = (degrees: number): boolean =>
  Math.abs(degrees - Math.round(degrees / 360) * 360) <= 0.01;

/** The canvas cuts off what leaves it, so the rotate handle and the caption go where they are seen. */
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

/** From each edge of a box, in design units, to that of the frame. An edge that lies on the frame's has none. */
export const distanceMarkers = (box: Box, frame: Size, scale: number): DistanceMarker[] => {
  const gaps: [FrameSide, number][] = [
    ['left', box.x],
    ['right', frame.width - box.x - box.w],
    ['top', box.y],
    ['bottom', frame.height - box.y - box.h],
  ];
  const width = frame.width * scale;
  const height = frame.height * scale;
  const centre = centreOf(box);
  // There the label of a short distance steps aside for the rotate handle, and away from the caption.
  const room = sideWithRoom(scaledBox(box, scale), 0, { width, height });
  const besideHandle = { above: 'top', below: 'bottom', inside: undefined }[room];
  return gaps.flatMap(([side, gap]) => {
    if (Math.round(gap) === 0) return [];
    const text = `${Math.round(gap)} px`;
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

/** Points where the handle of a turned box pulls. */
export const cursorOf = (handle: ResizeHandle, rotation: number) =>
  CURSORS.at((HANDLES.indexOf(handle) + Math.round(rotation / 45)) % CURSORS.length);

const HALF_HANDLE = 6;

/** How far the handles of each side of an upright box move in, so that the edge of the canvas does not halve them. */
export const handleInsets = ({ x, y, w, h }: Box, { width, height }: Size): string =>
  [y, width - x - w, height - y - h, x]
    .map((gap) => `${gap < -1 ? 0 : clamp(HALF_HANDLE - gap, 0, HALF_HANDLE)}px`)
    .join(' ');
