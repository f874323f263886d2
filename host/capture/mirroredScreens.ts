import { isScreenId, type MirroredScreens } from '../../bridge/devices/desktop';
import type { Display, Rectangle } from '../../shell/index';
import { overlap } from '../windows/windowPlacement';
import type { CaptureLog } from './lookups';

/**
 * A maximized window may extend a little over the edge of its display. That does not count as being on the next
 * display.
 */
const MIN_SHARE_OF_WINDOW = 0.1;
const MOST_SHARED_SCREENS = 16;

type PlacedDisplay = Pick<Display, 'id' | 'bounds'>;

export const displaysUnder = (window: Rectangle, displays: readonly PlacedDisplay[]): string[] => {
  const area = Math.max(1, window.width * window.height);
  return displays.filter(({ bounds }) => overlap(window, bounds) / area >= MIN_SHARE_OF_WINDOW).map(({ id }) => id);
};

/**
 * The shared screens that show the Studio. If a screen's display is unknown, it counts as one of them: a placeholder is
 * better than an endless mirror.
 */
const mirroredSources = (
  sharedSourceIds: readonly string[],
  sourceDisplayIds: ReadonlyMap<string, string>,
  studioDisplayIds: readonly string[],
): string[] =>
  sharedSourceIds.filter((id) => {
    const displayId = sourceDisplayIds.get(id);
    return isScreenId(id) && (!displayId || studioDisplayIds.includes(displayId));
  });

export const normalizeSharedSourceIds = (input: unknown): string[] => {
  const ids = Array.isArray(input) ? input.map(String).filter((id) => /^screen:[\w:-]{1,64}$/.test(id)) : [];
  return [...new Set(ids)].slice(0, MOST_SHARED_SCREENS);
};

type Given = {
  /** `undefined` when there is no main window. */
  studioBounds: () => Rectangle | undefined;
  displays: () => readonly PlacedDisplay[];
  sourceDisplayIds: ReadonlyMap<string, string>;
  send: (mirrored: MirroredScreens) => void;
  log: CaptureLog;
};

/** Tells the page which of its shared displays show the Studio itself, and where. */
export const createMirroredScreens = ({ studioBounds, displays, sourceDisplayIds, send, log }: Given) => {
  let shared: string[] = [];
  let last: { key: string; list: string } | undefined;

  const publish = () => {
    const content = studioBounds();
    if (!content) return;
    const studioDisplays = displaysUnder(content, displays());
    const sourceIds = mirroredSources(shared, sourceDisplayIds, studioDisplays);
    const placed = sourceIds.flatMap((sourceId) => {
      const display = displays().find(({ id }) => id === sourceDisplayIds.get(sourceId));
      return display ? [[sourceId, display.bounds] as const] : [];
    });
    const mirrored = { sourceIds, geometry: { content, displays: Object.fromEntries(placed) } };
    const key = JSON.stringify(mirrored);
    const list = sourceIds.join(',');
    if (key === last?.key) return;
    if (list !== last?.list) {
      const places = shared.map((id) => `${id}=display ${sourceDisplayIds.get(id) || '?'}`).join(' ');
      log.info(
        `shares showing the Studio itself: ${list || 'none'} (shown once in the Studio, its own picture of them ` +
          `blanked - not hidden from capture) - the Studio is on display ${studioDisplays.join('+') || '?'}; ` +
          `shared ${places || 'none'}`,
      );
    }
    last = { key, list };
    send(mirrored);
  };

  return {
    publish,
    /** The next `publish` always sends a message, even without a change, because the page may be a new one. */
    setShared: (sourceIds: unknown) => {
      shared = normalizeSharedSourceIds(sourceIds);
      last = undefined;
    },
  };
};
