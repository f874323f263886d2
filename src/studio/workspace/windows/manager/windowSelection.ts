/*
 * Defines the window manager's kept choices through `keptValue`, giving it a storage key and a
 * function that turns whatever was stored into a complete selection.
 */
import type { WindowMode } from '../../../../../bridge/app/studioWindows';
import { fieldsOf, textOf } from '../../../../../bridge/reading';
import { keptValue } from '../../../runtime';
import { windowOf } from '../../frame/surfaceTable';
import type { DetachableSurface } from '../../layout/surfaces';

/** The operator's choices for the next window. */
export type WindowSelection = {
  surface: DetachableSurface;
  displayId: string;
  mode: WindowMode;
  alwaysOnTop: boolean;
};

export const keptSelection = keptValue('varnelo-studio-window-manager-selection-v1', (stored): WindowSelection => {
  // Values are compared strictly: a stored mode "maximized" becomes windowed, and the text "true"
  // does not switch on `alwaysOnTop`.
  const { surface, displayId, mode, alwaysOnTop } = fieldsOf(stored);
  return {
    surface: windowOf(String(surface))?.window.id ?? 'program',
    displayId: textOf(displayId),
    mode: mode === 'fullscreen' ? 'fullscreen' : 'windowed',
    alwaysOnTop: alwaysOnTop === true,
  };
});
