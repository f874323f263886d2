/*
 * Converts the shell's displays for the bridge: the connector becomes the label, and its prefix,
 * as in eDP-1, marks a built-in panel.
 */
import type { StudioDisplay } from '../../bridge/app/studioWindows';
import type { Display } from '../../shell/index';

export const describeDisplays = (displays: readonly Display[]): StudioDisplay[] =>
  displays.map(({ isPrimary, connector, ...display }) => ({
    ...display,
    label: connector.trim().slice(0, 200) || 'Display',
    scaleFactor: 1,
    rotation: 0,
    internal: /^(eDP|LVDS|DSI)/i.test(connector),
    primary: isPrimary,
  }));
