/*
 * Draws the outline of the selected source with its handles, caption, distances and correction
 * buttons. `useSeenLayer` gives two states of the source: `source` is what is drawn, and `atRest`
 * is what drags, arrow keys and commits start from. The drawn box is scaled to pixels and put in
 * upright bounds, which decide where the caption goes and whether the source is parked off the
 * canvas. A parked source has "Bring back" in place of its caption and corrections, and a locked
 * one has no handles.
 */
import { Lock } from 'lucide-react';
import type { CSSProperties } from 'react';
import { Button, Icon } from '../../../ui';
import { type Box, clampBoxToFrame, offFrameEdge, rotatedBounds, solidSize } from '../../composition';
import { useCanvas, useLayerPreview } from '../../scenes';
import { placeOnPane, scaledBox, useOutputScale, usePane } from '../pane';
import { useSeenLayer } from '../seenLayer';
import { type SelectionTarget, selectionTargetOf } from '../selectionTarget';
import type { ShownLayer } from '../shownLayers';
import { RotateHandle, SizeHandles } from './Handles';
import { ClippedEdges, Distances } from './Marks';
import { bringBackPlace, isUprightRotation, sideWithRoom } from './placement';
import { type Framed, fillChangesNothing, isCropped, isFillingFrame, withCropReset } from './transforms';
import { useNudge } from './useNudge';

const FIT_FRAME =
  'Filling the frame: the picture covers it edge to edge and the overflow is cropped. ' +
  'Press to put the source back where it was.';
const FILL_FRAME = 'Press to cover the whole frame with this source. The overflow is cropped.';

type CorrectionsProps = { target: SelectionTarget; framed: Framed; isSizeKnown: boolean };

/**
 * "Reset crop" is there only for a crop that `isCropped` counts. The fill button goes away when
 * filling would change nothing, but that is judged by the picture's shape, so it stays while the
 * size is unknown.
 */
const Corrections = ({ target: { commit, fill }, framed, isSizeKnown }: CorrectionsProps) => {
  // Read before any commit, so `resetCrop` still knows that the source was filling the frame after
  // it has committed the new box.
  const isFilling = isFillingFrame(framed);
  const resetCrop = () => {
    commit(withCropReset(framed));
    if (isFilling) fill?.clear();
  };
  return (
    <div className="selection__actions">
      {isCropped(framed) && (
        <Button size="s" data-tip="Reset crop" onClick={resetCrop}>
          Reset crop
        </Button>
      )}
      {fill && !(isSizeKnown && fillChangesNothing(framed)) && (
        <Button size="s" data-tip={isFilling ? FIT_FRAME : FILL_FRAME} onClick={fill.toggle}>
          {isFilling ? 'Fit frame' : 'Fill frame'}
        </Button>
      )}
    </div>
  );
};

/** The name of the source, and the size at which it goes out. */
const Caption = ({ name, box, isLocked }: { name: string; box: Box; isLocked: boolean }) => {
  // Turns design units into pixels of the output: at a scale of 2, a box 480 wide is shown as 960.
  const outputScale = useOutputScale();
  return (
    <span className="selection__caption">
      {isLocked && <Icon of={Lock} />}
      <span className="cut" dir="auto">
        {name}
      </span>
      · {Math.round(box.w * outputScale)} × {Math.round(box.h * outputScale)}
    </span>
  );
};

/** The outline of the selected source, with every control that changes its box. Only moving is left to `LayerBox`. */
export const SelectionChrome = ({ layer }: { layer: ShownLayer }) => {
  const { key } = layer;
  const pane = usePane();
  const { frame, place, scale } = pane;
  const actions = useCanvas().actions;
  // There is a preview only during a change, and the correction buttons are hidden for that time.
  const isDragged = useLayerPreview(key) !== undefined;
  const { source, atRest, pictureSize, toStore } = useSeenLayer(layer);
  // `toStore` goes only to this target, because the edits are committed through it.
  const target = selectionTargetOf({ ...layer, source: atRest } as ShownLayer, actions, toStore);
  const { locked } = target;
  // Runs for a locked source too, since a hook cannot be skipped; `useNudge` then adds no key
  // listener.
  useNudge(target);

  // The same conversion for the source as drawn. Only its box is used, so it needs no `toStore`.
  const { box } = selectionTargetOf({ ...layer, source } as ShownLayer, actions);
  const { rotation = 0 } = box;
  const { w, h } = target.box;
  // Without a known picture size, the box at rest stands in for it. The box being dragged would
  // change the size at every step, and the crop limits with it.
  const sourceSize = pictureSize ?? solidSize({ width: w, height: h });
  // `box` is the drawn one, so the crop marks follow a drag, while `covering` comes from the
  // target at rest.
  const framed = {
    box,
    covering: target.fill?.covering ?? false,
    sourceSize,
    frame,
    isCamera: layer.kind === 'camera',
  };
  // The upright box around the turned one, in pixels. A box of 200 by 100 at 90 degrees has bounds
  // of 100 by 200 around the same centre.
  const { left, top, width, height } = rotatedBounds(scaledBox(box, scale), rotation);
  const bounds = { x: left, y: top, w: width, h: height };
  // Undefined while any part is on the pane: on one 960 wide, a box that starts at 959 is still
  // there, and one at 960 is beyond the right edge.
  const parkedBeyond = offFrameEdge(bounds, place);
  // Custom properties are not part of `CSSProperties`, hence the cast where they are used.
  const aroundBounds = {
    '--left': `${left}px`,
    '--top': `${top}px`,
    '--width': `${width}px`,
    '--height': `${height}px`,
  };

  // Presses stop here, so that the handlers of the elements around do not take them as well. The
  // distances are for an upright box only, because they are measured from its unrotated sides.
  return (
    <div className="selection-chrome" onPointerDown={(press) => press.stopPropagation()}>
      {!locked && isUprightRotation(rotation) && !parkedBeyond && <Distances box={box} />}
      <fieldset
        className="grab selection__outline"
        aria-label="Selected source transform controls"
        data-cropped={isCropped(framed) || undefined}
        data-locked={locked || undefined}
        style={placeOnPane(box, rotation, pane)}
      >
        {!locked && target.rotatable && <RotateHandle layerKey={key} target={target} box={box} />}
        {!locked && <SizeHandles layerKey={key} target={target} box={box} sourceSize={sourceSize} />}
      </fieldset>
      {!parkedBeyond && (
        <div data-room={sideWithRoom(bounds, 0, place)} style={aroundBounds as CSSProperties}>
          <Caption name={layer.source.name} box={box} isLocked={locked} />
          {!locked && !isDragged && (
            <Corrections target={target} framed={framed} isSizeKnown={pictureSize !== undefined} />
          )}
        </div>
      )}
      {parkedBeyond && (
        <Button
          className="selection__bring-back"
          size="s"
          kind="main"
          data-tip="This source is parked off the canvas and is not being broadcast"
          data-edge={parkedBeyond}
          style={bringBackPlace(bounds, parkedBeyond, place)}
          onClick={() => target.commit(clampBoxToFrame(box, frame))}
        >
          Bring back
        </Button>
      )}
      <ClippedEdges bounds={bounds} />
    </div>
  );
};
