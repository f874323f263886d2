import type { StudioDisplay, StudioWindowRequest, WindowMode, WindowPlacement } from '../../bridge/app/studioWindows';
import type { Displays, StudioWindow } from '../../shell/index';
import { moveWindow } from './moveWindow';
import type { PlacementStore } from './placementStore';
import { describeDisplays } from './studioDisplays';
import { centredIn, displayOf, keptInside, type PlacedWindow, primaryOf } from './windowPlacement';

/**
 * The browser and the window manager also react to a new display, and move windows that seem to be outside the old
 * ones.
 */
const DISPLAY_SETTLES_AFTER_MS = 1000;
/**
 * A window that has not moved for this long counts as placed there. A removed display is reported earlier than that.
 */
const SETTLES_AFTER_MS = 300;
/** A window manager may position a window slightly differently than requested. */
const NEAR = 64;

const WARNINGS = {
  movedElsewhere: 'The selected display is no longer available. This window was moved to the primary display.',
  unplugged: 'A display was disconnected. This window was moved to the primary display.',
};

export type StandingWindow = {
  /** The key under which its position is remembered. */
  placeKey: string;
  request: Pick<StudioWindowRequest, 'minimumSize'>;
  window: StudioWindow;
  /** Its last position. */
  place: PlacedWindow;
  /** The position to which it returns when its display is back. */
  home?: PlacedWindow;
  warning: string;
  isMinimized?: boolean;
  /** It should have been moved while it was minimised. */
  isDue?: boolean;
  /** Settles when its latest move has ended. */
  moving?: Promise<void>;
  settling?: NodeJS.Timeout;
};

type Given = {
  displays: Displays;
  places: PlacementStore;
  windows: () => Iterable<StandingWindow>;
  onChanged: () => void;
};

/** Keeps each window where the operator has put it, while displays come and go. */
export const createWindowPlaces = ({ displays, places, windows, onChanged }: Given) => {
  const present = (): StudioDisplay[] => describeDisplays(displays.list());

  /** While a window is minimised, its mode cannot be read, so the last known one counts. */
  const modeOf = ({ window, place }: Pick<StandingWindow, 'window' | 'place'>): WindowMode => {
    if (window.isMinimized()) return place.mode;
    return window.isFullScreen() ? 'fullscreen' : 'windowed';
  };

  const settle = (entry: StandingWindow) => {
    clearTimeout(entry.settling);
    entry.settling = undefined;
    const { window, home, place } = entry;
    const bounds = window.normalBounds();
    const displayId = displayOf(present(), window.bounds())?.id ?? '';
    const isWhereItWasPut = Math.abs(bounds.x - place.bounds.x) + Math.abs(bounds.y - place.bounds.y) < NEAR;
    // The window was moved here automatically. That is not the operator's choice, so its home stays.
    if (home && isWhereItWasPut) return;
    const mode = modeOf(entry);
    // While the projector is off, its window lies on the desk. Whoever pushes it aside still wants it back there.
    const isOnlyAside = home?.mode === 'fullscreen' && mode === 'windowed' && displayId === place.displayId;
    if (home) Object.assign(entry, { home: isOnlyAside ? home : undefined, warning: '' });
    entry.place = { displayId, bounds, mode, alwaysOnTop: place.alwaysOnTop };
    // If Studio closes meanwhile, the next start needs the place on the projector.
    if (!isOnlyAside) places.set(entry.placeKey, entry.place);
    // The page still shows the automatic position.
    if (home) onChanged();
  };
  const moved = (entry: StandingWindow) => {
    onChanged();
    clearTimeout(entry.settling);
    entry.settling = entry.moving || entry.isDue ? undefined : setTimeout(settle, SETTLES_AFTER_MS, entry);
  };

  /** A move takes several steps. Those of two moves must not mix, or the window may fill the wrong display. */
  const moveNext = async (entry: StandingWindow, place: PlacedWindow) => {
    const isWanted = () => entry.place === place;
    await entry.moving;
    const display = present().find(({ id }) => id === place.displayId);
    if (isWanted()) await moveWindow(entry.window, { ...place, display: display?.bounds ?? place.bounds, isWanted });
  };

  const put = async (entry: StandingWindow, place: PlacedWindow) => {
    // Positions during the move are not the operator's choice.
    clearTimeout(entry.settling);
    entry.settling = undefined;
    entry.place = place;
    // A minimised window cannot be moved. It is moved when it is restored.
    entry.isDue = entry.isMinimized === true;
    if (entry.isDue) return;
    entry.moving = moveNext(entry, place);
    await entry.moving;
    if (entry.place !== place) return;
    entry.moving = undefined;
    // The operator may have minimised it meanwhile, or moved it.
    entry.isDue = entry.isMinimized === true;
    moved(entry);
  };

  const bringHome = (entry: StandingWindow) => {
    const { home, request } = entry;
    const display = home && present().find(({ id }) => id === home.displayId);
    if (!home || !display) return;
    Object.assign(entry, { home: undefined, warning: '' });
    put(entry, { ...home, bounds: keptInside(display, home.bounds, request.minimumSize) });
    onChanged();
  };
  const followDisplays = () => {
    const known = present();
    const primary = primaryOf(known);
    for (const entry of windows()) {
      const { place, home, request } = entry;
      if (home && known.some(({ id }) => id === home.displayId)) {
        setTimeout(bringHome, DISPLAY_SETTLES_AFTER_MS, entry);
      } else if (!home && primary && place.displayId && !known.some(({ id }) => id === place.displayId)) {
        // The window manager may already have moved it. If it filled its display, it may now cover everything else.
        Object.assign(entry, { home: place, warning: WARNINGS.unplugged });
        const bounds = keptInside(primary, place.bounds, request.minimumSize);
        put(entry, { ...place, displayId: primary.id, bounds, mode: 'windowed' });
      }
    }
    onChanged();
  };
  displays.onChanged(followDisplays);

  return {
    present,
    modeOf,
    moved,
    /** Call it after every change of the window, whatever caused it. */
    follow: (entry: StandingWindow) => {
      const { window, isMinimized, place } = entry;
      entry.isMinimized = window.isMinimized();
      if (entry.isMinimized) {
        // A position that has not settled yet still has to. The window may be here because its display was just removed.
        return entry.settling ? moved(entry) : onChanged();
      }
      if (isMinimized && entry.isDue) put(entry, place);
      moved(entry);
    },
    /** Call it when the window closes, to remember its last position. */
    leave: (entry: StandingWindow) => {
      if (entry.settling) settle(entry);
    },
    /** Applies the operator's choice to an open window. */
    change: async (entry: StandingWindow, { displayId, bounds, mode, alwaysOnTop }: WindowPlacement) => {
      const { window, request } = entry;
      const known = present();
      // The target of an unfinished move counts, not the position on the way there.
      const current: PlacedWindow =
        entry.moving || entry.isDue
          ? entry.place
          : {
              displayId: displayOf(known, window.bounds())?.id ?? '',
              bounds: window.normalBounds(),
              mode: modeOf(entry),
              alwaysOnTop: entry.place.alwaysOnTop,
            };
      const found = known.find(({ id }) => id === (displayId ?? current.displayId));
      const display = found ?? primaryOf(known);
      // If the window already fills this display, it is not moved again, because an audience may be watching.
      const isThere = current.mode === 'fullscreen' && display?.id === current.displayId;
      const isMoved = bounds !== undefined || (displayId !== undefined && !(isThere && mode !== 'windowed'));
      const wanted = bounds || !display ? { ...current.bounds, ...bounds } : centredIn(display, current.bounds);
      entry.home = undefined;
      entry.warning = found ? '' : WARNINGS.movedElsewhere;
      if (alwaysOnTop !== undefined) window.setAlwaysOnTop(alwaysOnTop);
      await put(entry, {
        displayId: display?.id ?? '',
        bounds: isMoved && display ? keptInside(display, wanted, request.minimumSize) : current.bounds,
        mode: mode ?? current.mode,
        alwaysOnTop: alwaysOnTop ?? current.alwaysOnTop,
      });
      moved(entry);
    },
  };
};
