import type { StudioDisplay } from '../../bridge/studioWindows';
import type { Display } from '../../shell/index';

/** The shell names no primary display: the one at the desktop's origin is where its panels and menus are. */
export const describeDisplays = (displays: readonly Display[]): StudioDisplay[] => {
  const primary = displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ?? displays[0];
  return displays.map((display) => ({
    ...display,
    label: display.id.trim().slice(0, 200) || 'Display',
    scaleFactor: 1,
    rotation: 0,
    internal: /^(eDP|LVDS|DSI)/i.test(display.id),
    primary: display === primary,
  }));
};
