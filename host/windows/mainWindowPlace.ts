/*
 * Keeps the main window's place in a JSON file in the profile folder, and decides from it how the
 * window opens. Reading and writing never throw: a failure gives undefined or false. What was read
 * is not checked field by field until the plan is made, so a single bad value costs only that
 * value, and the plan has a usable size in every case.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export const DEFAULT_BOUNDS = { width: 1672, height: 941 };
export const STATE_FILE_NAME = 'varnelo-window-state.json';
/** At least this much of a window must be visible in each direction, so that the operator can find it. */
export const MIN_VISIBLE_PX = 80;

type Rectangle = { x: number; y: number; width: number; height: number };
export type SavedWindowState = Partial<Rectangle> & { maximized?: unknown; hasLaunched?: unknown };
export type DisplayArea = { workArea?: Rectangle; bounds?: Rectangle };
export type WindowPlan = {
  bounds: { width: number; height: number; x?: number; y?: number };
  maximize: boolean;
  firstLaunch: boolean;
};

export const stateFilePath = (profileFolder: string): string => join(profileFolder, STATE_FILE_NAME);

export const readState = (profileFolder: string): SavedWindowState | undefined => {
  try {
    const saved: unknown = JSON.parse(readFileSync(stateFilePath(profileFolder), 'utf8'));
    return typeof saved === 'object' && saved !== null ? saved : undefined;
  } catch {
    return undefined;
  }
};

/**
 * Each write also marks the launch, and the spread comes first so that the state cannot override
 * the mark. After the first successful write, the window no longer opens maximized by default.
 */
export const writeState = (profileFolder: string, state: Rectangle & { maximized: boolean }): boolean => {
  try {
    writeFileSync(stateFilePath(profileFolder), JSON.stringify({ ...state, hasLaunched: true }));
    return true;
  } catch {
    return false;
  }
};

/**
 * Number.isFinite converts nothing, so a length saved as the text "800" is refused and cannot turn
 * the sums below into joined strings.
 */
const isLength = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

export const boundsVisibleOnDisplays = (bounds: Partial<Rectangle>, displays: readonly DisplayArea[]): boolean => {
  const { x, y, width, height } = bounds;
  if (!Number.isFinite(x) || !Number.isFinite(y) || !isLength(width) || !isLength(height)) return false;
  const left = x as number;
  const top = y as number;
  // One display alone must show enough. A window with 50 pixels on each of two displays does not
  // count as visible.
  return displays.some(({ workArea, bounds: whole }) => {
    const area = workArea ?? whole;
    if (!area) return false;
    // The overlap is the nearer right edge minus the farther left edge. For x 1840 and width 1200
    // on a display 1920 wide, that is min(3040, 1920) - 1840 = 80. It is negative if the two do
    // not meet.
    const across = Math.min(left + width, area.x + area.width) - Math.max(left, area.x);
    const down = Math.min(top + height, area.y + area.height) - Math.max(top, area.y);
    return across >= MIN_VISIBLE_PX && down >= MIN_VISIBLE_PX;
  });
};

/** The first launch is maximized. Later ones restore the last position, but always on a visible display. */
export const resolveWindowPlan = (
  saved: SavedWindowState | undefined,
  displays: readonly DisplayArea[],
  defaultSize = DEFAULT_BOUNDS,
): WindowPlan => {
  const usable = isLength(defaultSize.width) && isLength(defaultSize.height) ? defaultSize : DEFAULT_BOUNDS;
  const { width, height } = usable;
  if (saved?.hasLaunched !== true) return { bounds: { width, height }, maximize: true, firstLaunch: true };

  const size = {
    width: isLength(saved.width) ? saved.width : width,
    height: isLength(saved.height) ? saved.height : height,
  };
  // Visibility is judged with the repaired size, not the saved one. If the place fails, x and y
  // are left out together and only the size is kept.
  const placed = { x: saved.x, y: saved.y, ...size };
  return {
    bounds: boundsVisibleOnDisplays(placed, displays) ? placed : size,
    maximize: saved.maximized === true,
    firstLaunch: false,
  };
};
