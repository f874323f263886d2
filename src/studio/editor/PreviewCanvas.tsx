/*
 * Renders the editable canvas from the studio state, while the selection lives in a separate UI
 * state. One composition record feeds the layer list, the empty message and the selection frame,
 * and the pane measured from the section gives the frame its place. Pressing the canvas clears the
 * selection, and so does the removal of the selected source.
 */
import './editor.css';
import { Gamepad2 } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { EmptyState, Icon } from '../../ui';
import {
  COMPOSITION_FIELDS,
  type Composition,
  isBuiltInShown,
  orderedLayerIds,
  visualLayerCount,
} from '../composition';
import { useStudio } from '../runtime';
import { parseSelectionKey } from '../scenes';
import { useStudioUi, useStudioUiState } from '../selection';
import { CenterGuides } from './CenterGuides';
import { SelectionChrome } from './chrome/SelectionChrome';
import { DrawingLayer } from './drawing/DrawingLayer';
import { Layer } from './layers/Layer';
import { PaneContext, usePaneOf } from './pane';
import { PreviewAudioPlayers } from './players/StageAudioPlayers';
import { type ShownLayer, shownLayers } from './shownLayers';

/** Returns the same record until something on the canvas changes. */
const useComposition = (): Composition => {
  // The initializer runs once per mounted component, so the selector keeps its own remembered
  // record between renders.
  const [select] = useState(() => {
    let known: Composition | undefined;
    return (state: Composition) => {
      // Fields are compared by identity. A field missing from the list would not refresh the
      // canvas, and its value in the returned record may be out of date.
      if (!known || COMPOSITION_FIELDS.some((field) => state[field] !== known?.[field])) known = state;
      return known;
    };
  });
  return useStudio(select);
};

/** A hidden source stays selected, for the Sources panel; one that is gone does not. */
const Selection = ({ canvas, layers }: { canvas: Composition; layers: ShownLayer[] }) => {
  const { setSelectedElement } = useStudioUi();
  const key = useStudioUiState((state) => state.selectedElement);
  const named = parseSelectionKey(key);
  // Looks in all the ordered layers, not just the shown ones. Overlays are exempt, so this check
  // never deselects them.
  const isGone = named !== undefined && named.kind !== 'overlay' && !orderedLayerIds(canvas).includes(named.id);
  // The selection is shared state, so it is changed after rendering, not during it.
  useEffect(() => {
    if (isGone) setSelectedElement(null);
  }, [isGone, setSelectedElement]);
  const layer = layers.find((shown) => shown.key === key);
  // The key remounts the frame when another layer is selected, so no local state carries over.
  return layer && <SelectionChrome key={layer.key} layer={layer} />;
};

/** Shows the composition, and lets the operator edit it. The picture that goes out is composed elsewhere. */
export const PreviewCanvas = () => {
  const section = useRef<HTMLElement>(null);
  const canvas = useComposition();
  // The memo holds only because useComposition returns the same record between changes.
  const layers = useMemo(() => shownLayers(canvas), [canvas]);
  const pane = usePaneOf(section, canvas.orientation);
  const isDrawing = useStudio((state) => state.drawingTool !== 'select');
  // The section's handler runs after those of its children, so a press that should leave something
  // selected must not bubble up to it.
  const { setSelectedElement } = useStudioUi();

  return (
    <section
      ref={section}
      className="broadcast-canvas"
      aria-label="Canvas"
      data-orientation={canvas.orientation}
      data-drawing={isDrawing || undefined}
      onPointerDown={() => setSelectedElement(null)}
    >
      <PaneContext value={pane}>
        <div className="canvas__frame" style={pane.place}>
          {visualLayerCount(canvas) === 0 && (
            <div className="canvas__empty">
              <EmptyState
                title="Preview is empty"
                text="Add a source from the Sources panel - a camera, a screen share, a video, an image, text or a web overlay."
              />
            </div>
          )}
          {layers.map((layer) => (
            <Layer key={layer.key} layer={layer} />
          ))}
          <PreviewAudioPlayers />
          <DrawingLayer />
          {isBuiltInShown(canvas, 'gameCapture') && (
            <span className="canvas__game">
              <Icon of={Gamepad2} />
            </span>
          )}
          <CenterGuides />
          <Selection canvas={canvas} layers={layers} />
        </div>
      </PaneContext>
    </section>
  );
};
