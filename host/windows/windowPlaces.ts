import type { StudioDisplay, StudioWindowRequest, WindowMode, WindowPlacement } from '../../bridge/app/studioWindows';
import type { Displays, StudioWindow } from '../../shell/index';
import { moveWindow } from './moveWindow';
import type { PlacementStore } from './placementStore';
import { describeDisplays } from './studioDisplays';
import { centredIn, displayOf, keptInside, type PlacedWindow, primaryOf } from './windowPlacement';

/** Browser and window manager hear of a new display as well, and squeeze what they find beyond the old ones. */
const DISPLAY_SETTLES_AFTER_MS = 1000;
/** So long after its last move a window has been left there. A display that goes is reported before. */
const SETTLES_AFTER_MS = 300;
/** A window manager may put a window a little beside the place that it was told. */
const NEAR = 64;

const WARNINGS = {
  movedElsewhere: 'The selected display is no longer available. This window was moved to the primary display.',
  unplugged: 'A display was disconnected. This window was moved to the primary display.',
};

export type StandingWindow = {
  /** Under which its place is remembered. */
  placeKey: string;
  request: Pick<StudioWindowRequest, 'minimumSize'>;
  window: StudioWindow;
  /** Where it was left. */
  place: PlacedWindow;
  /** Where it goes back to when its display returns. */
  home?: PlacedWindow | undefined;
  warning: string;
  isMinimized?: boolean;
  /** It was to be moved while it was minimised. */
  isDue?: boolean;
  /** On its way to its place. */
  isMoving?: boolean;
  settling?: NodeJS.Timeout | undefined;
};

type Given = {
  displays: Displays;
  places: PlacementStore;
  windows: () => Iterable<StandingWindow>;
  onChanged: () => void;
};

/** Keeps each window where the operator has put it, through displays that come and go. */
export const createWindowPlaces = ({ displays, places, windows, onChanged }: Given) => {
  const present = (): StudioDisplay[] => describeDisplays(displays.list());

  /** Minimising says nothing about how a window stands when it comes back. */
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
    // A place that the operator has not chosen is none to come back to, and one that was chosen is kept.
    if (home && isWhereItWasPut) return;
    if (home) Object.assign(entry, { home: undefined, warning: '' });
    entry.place = { displayId, bounds, mode: modeOf(entry), alwaysOnTop: place.alwaysOnTop };
    places.set(entry.placeKey, entry.place);
    // The page still shows where the window had been moved to.
    if (home) onChanged();
  };
  const moved = (entry: StandingWindow) => {
    onChanged();
    clearTimeout(entry.settling);
    if (!entry.isMoving) entry.settling = setTimeout(settle, SETTLES_AFTER_MS, entry);
  };

  const put = async (entry: StandingWindow, place: PlacedWindow) => {
    // Where it stands on its way there is nobody's choice.
    clearTimeout(entry.settling);
    entry.settling = undefined;
    entry.place = place;
    // One that is minimised cannot be moved; it goes there when it comes back.
    entry.isDue = entry.isMinimized === true;
    if (entry.isDue) return;
    entry.isMoving = true;
    await moveWindow(entry.window, place);
    if (entry.place !== place) return;
    entry.isMoving = false;
    // A hand may have taken it elsewhere meanwhile.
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
        // The window manager may have moved it already, and over everything else if it filled its display.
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
    /** The window or its state has changed by whatever hand. */
    follow: (entry: StandingWindow) => {
      const { window, isMinimized, place } = entry;
      entry.isMinimized = window.isMinimized();
      if (entry.isMinimized) {
        if (entry.settling) settle(entry);
        return onChanged();
      }
      if (isMinimized && entry.isDue) put(entry, place);
      moved(entry);
    },
    /** The window closes: where it was a moment ago is where it was left. */
    leave: (entry: StandingWindow) => {
      if (entry.settling) settle(entry);
    },
    /** What the operator has chosen for a window that is open. */
    change: async (entry: StandingWindow, { displayId, bounds, mode, alwaysOnTop }: WindowPlacement) => {
      const { window, request } = entry;
      const now = window.normalBounds();
      const known = present();
      const found =
        displayId === undefined ? displayOf(known, window.bounds()) : known.find(({ id }) => id === displayId);
      const display = found ?? primaryOf(known);
      // To be sent once more to the display that it fills must not show: others may be looking.
      const isThere = modeOf(entry) === 'fullscreen' && display?.id === displayOf(known, window.bounds())?.id;
      const isMoved = bounds !== undefined || (displayId !== undefined && !(isThere && mode !== 'windowed'));
      const wanted = bounds || !display ? { ...now, ...bounds } : centredIn(display, now);
      entry.home = undefined;
      entry.warning = found ? '' : WARNINGS.movedElsewhere;
      if (alwaysOnTop !== undefined) window.setAlwaysOnTop(alwaysOnTop);
      await put(entry, {
        displayId: display?.id ?? '',
        bounds: isMoved && display ? keptInside(display, wanted, request.minimumSize) : now,
        mode: mode ?? modeOf(entry),
        alwaysOnTop: alwaysOnTop ?? entry.place.alwaysOnTop,
      });
      moved(entry);
    },
  };
};
