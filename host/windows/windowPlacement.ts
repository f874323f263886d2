import type { Rectangle, StudioDisplay, WindowMode, WindowPlacement } from '../../bridge/app/studioWindows';

/** The position of a window. `bounds` are its normal bounds, even while it fills the display. */
export type PlacedWindow = { displayId: string; bounds: Rectangle; mode: WindowMode; alwaysOnTop: boolean };
export type SurfaceSize = { size: Size; minimumSize: Size };
type Size = { width: number; height: number };
type Area = Pick<StudioDisplay, 'workArea'>;

const SMALLEST = { width: 160, height: 120 };

/** Keeps only valid numbers, because the file may contain anything. */
const numbersOf = (bounds?: Partial<Rectangle> | null): Partial<Rectangle> =>
  Object.fromEntries(
    Object.entries(bounds ?? {}).filter(
      ([name, value]) => Number.isFinite(value) && (value > 0 || name === 'x' || name === 'y'),
    ),
  );

/** The area that two rectangles share. */
export const overlap = (one: Rectangle, other: Rectangle): number => {
  const across = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, across) * Math.max(0, down);
};

export const centredIn = ({ workArea }: Area, { width, height }: Size): Rectangle => ({
  x: workArea.x + Math.round((workArea.width - width) / 2),
  y: workArea.y + Math.round((workArea.height - height) / 2),
  width,
  height,
});

/** Fits a window into the display's work area. If the area is smaller than the minimum size, the area wins. */
export const keptInside = ({ workArea: area }: Area, wanted: Rectangle, minimum: Size): Rectangle => {
  const side = (name: 'width' | 'height') =>
    Math.min(area[name], Math.max(Math.round(wanted[name]), Math.round(minimum[name]), SMALLEST[name]));
  const width = side('width');
  const height = side('height');
  const within = (at: number, start: number, room: number) => Math.min(Math.max(Math.round(at), start), start + room);
  return {
    x: within(wanted.x, area.x, area.width - width),
    y: within(wanted.y, area.y, area.height - height),
    width,
    height,
  };
};

/** The display that shows most of the window. */
export const displayOf = (displays: readonly StudioDisplay[], bounds: Rectangle): StudioDisplay | undefined => {
  const shares = displays.map(({ workArea }) => overlap(workArea, bounds));
  const largest = Math.max(0, ...shares);
  return largest > 0 ? displays[shares.indexOf(largest)] : primaryOf(displays);
};

export const primaryOf = (displays: readonly StudioDisplay[]): StudioDisplay | undefined =>
  displays.find(({ primary }) => primary) ?? displays[0];

type Question = SurfaceSize & {
  displays: readonly StudioDisplay[];
  /** The window's last position. */
  remembered?: Partial<PlacedWindow>;
  /** The operator's latest choice. */
  requested?: WindowPlacement;
};
type Placement = PlacedWindow & {
  /** The position on its own display, while that display is missing. */
  home?: PlacedWindow;
};

/**
 * Decides where a window opens: at its last position, unless something else is requested, and always on a visible
 * display.
 */
export const placeWindow = ({ displays, size, minimumSize, remembered, requested = {} }: Question): Placement => {
  const leftOn = typeof remembered?.displayId === 'string' ? remembered.displayId : undefined;
  const wantedId = requested.displayId ?? leftOn;
  // Older versions knew a display only by its connector, which is still its label.
  const wantedDisplay = displays.find(({ id, label }) => id === wantedId || label === wantedId);
  const display = wantedDisplay ?? primaryOf(displays);
  const isMoved = requested.displayId !== undefined && Boolean(leftOn) && requested.displayId !== leftOn;
  const left = numbersOf(remembered?.bounds);
  const asked = numbersOf(requested.bounds);
  const { width, height, ...at } = { ...size, ...left, ...asked };
  const hasPlace = 'x' in asked || 'y' in asked || (!isMoved && ('x' in left || 'y' in left));
  const centre = display ? centredIn(display, { width, height }) : { x: 0, y: 0, width, height };
  const wanted = hasPlace ? { ...centre, ...at } : centre;
  const place: PlacedWindow = {
    displayId: display?.id ?? '',
    bounds: display ? keptInside(display, wanted, minimumSize) : wanted,
    mode: requested.mode ?? (remembered?.mode === 'fullscreen' ? 'fullscreen' : 'windowed'),
    alwaysOnTop: requested.alwaysOnTop ?? remembered?.alwaysOnTop === true,
  };
  if (!wantedId || wantedDisplay) return place;
  // The window was meant to fill another display. On this one, it would cover the controls.
  return { ...place, mode: 'windowed', home: { ...place, displayId: wantedId, bounds: wanted } };
};
