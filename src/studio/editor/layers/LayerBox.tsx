import type { PointerEvent, ReactNode } from 'react';
import { offFrameEdge } from '../../composition';
import { tileCoversFrame, wholeOf } from '../../drawing';
import { filtersNeedTransparency } from '../../filters';
import { canEditSource, useCanvas, useLayerPreview } from '../../scenes';
import { useStudioUi } from '../../selection';
import { placeOnPane, usePane } from '../pane';
import { useSeenLayer } from '../seenLayer';
import { selectionTargetOf } from '../selectionTarget';
import type { ShownLayer } from '../shownLayers';
import { useBoxDrag } from '../useBoxDrag';
import { movedPosition, movesWithGuides } from './moves';

/** In pixels. A shorter movement is a click with an unsteady hand. */
const LEAST_DRAG = 3;

type LayerBoxProps = { layer: ShownLayer; onDoubleClick?: () => void; children: ReactNode };

/** The element of a source on the canvas. Pressing it selects the source, and dragging moves it. */
export const LayerBox = ({ layer, onDoubleClick, children }: LayerBoxProps) => {
  const { kind, key, level } = layer;
  const { source, toStore } = useSeenLayer(layer);
  const isDragged = useLayerPreview(key) !== undefined;
  const pane = usePane();
  const actions = useCanvas().actions;
  const { setSelectedElement } = useStudioUi();
  const startDrag = useBoxDrag(key);

  const press = (event: PointerEvent<HTMLElement>) => {
    event.stopPropagation();
    const canMove = canEditSource(source);
    // A locked page often covers the whole frame, so a press on it selects nothing.
    if (canMove || kind !== 'web') setSelectedElement(key);
    if (!canMove) return;
    const target = selectionTargetOf({ ...layer, source } as ShownLayer, actions, toStore);
    const { x, y, w, h } = target.box;
    let wasDragged = false;
    startDrag(event, target, {
      hasGuides: movesWithGuides(kind),
      onCancel: 'keep',
      follow: (moved) => {
        wasDragged ||= (Math.abs(moved.x) + Math.abs(moved.y)) * pane.scale > LEAST_DRAG;
        return { w, h, ...movedPosition(kind, { x, y, w, h }, moved, pane.frame) };
      },
      ended: (box) => {
        const isPerson = kind === 'camera' || kind === 'remote';
        if (isPerson && wasDragged && tileCoversFrame(box, wholeOf(pane.frame))) setSelectedElement(null);
        // The end of a drag clears the selection, and with it the only key that brings back what lies outside.
        if (offFrameEdge(box, pane.frame)) setSelectedElement(key);
      },
    });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches every source through the Sources panel.
    <div
      className="canvas-editable"
      data-layer={key}
      data-locked={!canEditSource(source) || undefined}
      data-dragged={isDragged || undefined}
      data-transparent={('filters' in source && filtersNeedTransparency(source.filters)) || undefined}
      style={{ ...placeOnPane(source, source.rotation ?? 0, pane), zIndex: level }}
      onPointerDown={press}
      onDoubleClick={onDoubleClick}
    >
      {children}
    </div>
  );
};
