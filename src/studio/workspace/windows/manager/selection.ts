/*
 * Reads and writes the window manager's last choices as JSON under one storage key. Loading checks
 * each field by itself, so one bad value falls back to its default without losing the others.
 * Neither function throws when storage or parsing fails.
 */
import type { WindowMode } from '../../../../../bridge/app/studioWindows';
import { windowOf } from '../../frame/surfaceTable';
import type { DetachableSurface } from '../../layout/surfaces';

const KEY = 'varnelo-studio-window-manager-selection-v1';

/** The operator's choices for the next window. */
export type WindowSelection = {
  surface: DetachableSurface;
  displayId: string;
  mode: WindowMode;
  alwaysOnTop: boolean;
};

export const loadWindowManagerSelection = (storage: Pick<Storage, 'getItem'>): WindowSelection => {
  let stored: Record<string, unknown> = {};
  try {
    // Stored text "null" parses to null, which could not be destructured below, hence the second
    // fallback.
    stored = (JSON.parse(storage.getItem(KEY) ?? '') ?? {}) as Record<string, unknown>;
  } catch {
    // Starts with the defaults.
  }
  const { surface, displayId, mode, alwaysOnTop } = stored;
  // An unknown surface becomes the program monitor.
  return {
    surface: windowOf(String(surface))?.window.id ?? 'program',
    displayId: typeof displayId === 'string' ? displayId : '',
    mode: mode === 'fullscreen' ? 'fullscreen' : 'windowed',
    alwaysOnTop: alwaysOnTop === true,
  };
};

export const saveWindowManagerSelection = (storage: Pick<Storage, 'setItem'>, selection: WindowSelection): void => {
  try {
    storage.setItem(KEY, JSON.stringify(selection));
  } catch {
    // The choice then lasts until the Studio closes.
  }
};
