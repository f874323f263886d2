import { type Box, clamp, type Size, snapBoxPosition } from '../../composition';
import type { LayerKind } from '../shownLayers';

/** A source snaps, and may be parked off the frame. A built-in overlay does neither. */
export const movedPosition = (kind: LayerKind, start: Box, moved: { x: number; y: number }, frame: Size) => {
  const box = { ...start, x: start.x + moved.x, y: start.y + moved.y };
  if (kind !== 'overlay') return snapBoxPosition(box, frame);
  return { x: clamp(box.x, 0, frame.width - box.w), y: clamp(box.y, 0, frame.height - box.h) };
};

export const movesWithGuides = (kind: LayerKind): boolean => ['screen', 'camera', 'remote', 'image'].includes(kind);
