/*
 * Wraps a monitor in an element whose right-click opens a menu at the pointer. The projector
 * entries call `openProjector` with the monitor's `bus`, and the source entries come from
 * `useSourceChoices`. The display list is read from the shared window registry, so a change there
 * rebuilds the entries.
 */
import './windows.css';
import type { ReactNode } from 'react';
import type { StudioDisplay } from '../../../../bridge/app/studioWindows';
import { type MenuEntry, useMenu } from '../../../ui';
import { useStore, useStudio } from '../../runtime';
import { useDeselectWhile } from '../../selection';
import { useSourceChoices } from '../../sources';
import { projectorButtonLabel } from '../layout/surfaces';
import { useStudioWindows } from './studioWindows';

/**
 * A blank label falls back to the display's position in the list, counted from one. A blank second
 * display with bounds 1920, 0, 1920, 1080 gives "Display 2: 1920x1080 @ 1920,0".
 */
export const projectorDisplayLabel = ({ label, bounds }: Pick<StudioDisplay, 'label' | 'bounds'>, index: number) => {
  const { x, y, width, height } = bounds;
  return `${label.trim() || `Display ${index + 1}`}: ${Math.round(width)}x${Math.round(height)} @ ${Math.round(x)},${Math.round(y)}`;
};

type Props = { bus: 'preview' | 'program'; children: ReactNode };

/** The context menu of a monitor: opens its picture on another display, or adds a source. */
export const StageContextMenu = ({ bus, children }: Props) => {
  const { openProjector } = useStudioWindows().actions;
  const displays = useStore(useStudioWindows().registry, (registry) => registry.displays);
  const title = useStudio(({ studioScreenMode }) => projectorButtonLabel(bus, studioScreenMode));
  const projectors: MenuEntry[] = [
    ...displays.map((display, index) => ({
      label: projectorDisplayLabel(display, index),
      // Passes the display's id, whereas "New window" below names no display.
      onSelect: () => openProjector(bus, display.id),
    })),
    ...(displays.length > 0 ? (['line'] as const) : []),
    { label: 'New window', onSelect: () => openProjector(bus) },
  ];
  const { openAtPointer, menu } = useMenu(title, [
    { label: title, entries: projectors },
    'line',
    { label: 'Add Source', entries: useSourceChoices() },
  ]);
  // `menu` is set only while the menu is open, so the deselection ends with it.
  useDeselectWhile(Boolean(menu));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: other controls offer the same by keyboard.
    <div className="stage__menu" onContextMenu={openAtPointer}>
      {children}
      {menu}
    </div>
  );
};
