import type { SheetLayout } from './messages';

type Edges = { left: number; top: number; right: number; bottom: number };
type Measured = { box: Edges; channels: number; isLying: boolean };

/**
 * Finds the meters of a row that have to be drawn. Their number is the same at every scroll position, so the canvas keeps
 * its size. Otherwise it would look stretched until the worker has the new layout.
 */
export const metersInView = <Meter extends { box: Edges }>(meters: readonly Meter[], view: Edges): Meter[] => {
  const row = meters.filter(({ box }) => box.right > box.left && box.bottom > box.top);
  row.sort((one, other) => one.box.left - other.box.left);
  const start = row[0]?.box.left ?? 0;
  const count = row.filter(({ box }) => box.left - start < view.right - view.left + (box.right - box.left)).length;
  const passed = row.filter(({ box }) => box.right <= view.left).length;
  const first = Math.min(passed, row.length - count);
  return row.slice(first, first + count);
};

/** Finds the smallest canvas around all the meters. Edges are rounded to device pixels, like those of the elements below. */
export const layOutSheet = (
  meters: readonly Measured[],
  scale: number,
): SheetLayout & { left: number; top: number } => {
  const snap = (edge: number) => Math.round(edge * scale);
  const left = Math.min(...meters.map(({ box }) => box.left));
  const top = Math.min(...meters.map(({ box }) => box.top));
  const places = meters.map(({ box, channels, isLying }) => ({
    x: snap(box.left) - snap(left),
    y: snap(box.top) - snap(top),
    width: Math.max(snap(box.right) - snap(box.left), 1),
    height: Math.max(snap(box.bottom) - snap(box.top), 1),
    channels,
    isLying,
  }));
  const width = Math.max(...places.map(({ x, width }) => x + width));
  const height = Math.max(...places.map(({ y, height }) => y + height));
  return { left, top, width, height, scale, places };
};
