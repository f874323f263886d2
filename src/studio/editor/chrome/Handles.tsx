/*
 * Draws the eight size handles and the rotate handle of the selected source, and turns a press on
 * one of them into a drag of its box. Both components give `useBoxDrag` the pressed target and a
 * `follow` function that returns the box for the pointer's present place. `follow` works from
 * `target.box`, the source at rest, while the handles are drawn around `box`, which changes during
 * the drag. The geometry itself is left to `placement` and `transforms`.
 */
import { RotateCw } from 'lucide-react';
import { type PointerEvent, useState } from 'react';
import { Icon } from '../../../ui';
import { centreOf, type ResizeHandle, type Size, type SourceBox } from '../../composition';
import type { SelectionKey } from '../../scenes';
import { scaledBox, usePane } from '../pane';
import type { SelectionTarget } from '../selectionTarget';
import { useBoxDrag } from '../useBoxDrag';
import { cursorOf, HANDLES, handleInsets, isUprightRotation, sideWithRoom } from './placement';
import { croppedBox, type Edge, formatRotationDegrees, resizedBox, snappedRotation } from './transforms';

type HandlesProps = {
  layerKey: SelectionKey;
  /**
   * Built from the source at rest, so `target.box` is where a drag starts.
   */
  target: SelectionTarget;
  /** The current box, even in the middle of a drag. */
  box: SourceBox;
  /**
   * Crop limits are counted in this size. `SelectionChrome` passes one based on the box when the
   * picture's own is unknown.
   */
  sourceSize: Size;
};
type Press = PointerEvent<HTMLElement>;

/**
 * One letter is a side, such as `n`; two letters are a corner, such as `ne`.
 */
const isEdge = (handle: ResizeHandle): handle is Edge => handle.length === 1;

/** Corners resize. Edges crop pictures, and resize everything else. */
export const SizeHandles = ({ layerKey, target, box, sourceSize }: HandlesProps) => {
  const { frame, place, scale } = usePane();
  const startDrag = useBoxDrag(layerKey);
  const { minCropSize } = target;
  const { rotation = 0 } = box;

  const take = (press: Press, handle: ResizeHandle) =>
    startDrag(press, target, {
      hasGuides: true,
      onCancel: 'put back',
      // Starts from `target.box`, not from `box`: a step that built on the box already dragged
      // would add the movement twice.
      follow: (moved) => {
        // Only a target with `minCropSize` can be cropped. Its corners, and every handle of other
        // targets, go on to the resize below.
        if (minCropSize && isEdge(handle))
          return croppedBox(
            { box: target.box, minCropSize, sourceSize, covering: target.fill?.covering },
            handle,
            moved,
            frame,
          );
        const resized = resizedBox(target, handle, moved, frame);
        // What the target adds to a resize comes last, so it wins over the plain box.
        return { ...resized, ...target.resizedWith?.(resized) };
      },
    });

  // Handles of a box near the pane's edge move inwards: with a gap of 2 px on the left, they move
  // 4 px in. The gaps are those of an upright box, so a turned one gets no inset.
  const inset = isUprightRotation(rotation) ? handleInsets(scaledBox(box, scale), place) : 0;
  return (
    <div className="selection__handles" style={{ inset }}>
      {HANDLES.map((handle) => {
        // The same condition as in `take`, so that the label names what the drag will do.
        const crops = minCropSize !== undefined && isEdge(handle);
        return (
          <button
            key={handle}
            type="button"
            tabIndex={-1}
            className="selection__handle"
            data-handle={handle}
            data-crops={crops || undefined}
            aria-label={`${crops ? 'Crop' : 'Resize'} ${handle}`}
            // No tooltip: it would cover the source.
            title=""
            style={{ cursor: cursorOf(handle, rotation) }}
            onPointerDown={(press) => take(press, handle)}
          />
        );
      })}
    </div>
  );
};

export const RotateHandle = ({ layerKey, target, box }: Omit<HandlesProps, 'sourceSize'>) => {
  const { place, scale, origin } = usePane();
  const startDrag = useBoxDrag(layerKey);
  const [isRotating, setRotating] = useState(false);
  const { rotation = 0 } = box;

  const take = (press: Press) => {
    // Corner and centre are read once for each press, so all angles of a drag are measured around
    // one fixed point.
    const corner = origin();
    const centre = centreOf(scaledBox(target.box, scale));
    const angleOf = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      (Math.atan2(clientY - corner.y - centre.y, clientX - corner.x - centre.x) * 180) / Math.PI;
    // Keeps the box from leaping to the pointer's angle. A box at 30 degrees that is pressed at
    // -60 gets an offset of 90; with the pointer at 0, it turns to 90.
    const offset = (target.box.rotation ?? 0) - angleOf(press);
    startDrag(press, target, {
      hasGuides: false,
      onCancel: 'put back',
      follow: (_moved, pointer) => {
        setRotating(true);
        return { ...target.box, rotation: snappedRotation(offset + angleOf(pointer), pointer.shiftKey) };
      },
      ended: () => setRotating(false),
    });
  };

  // The handle stays on its side while it is dragged.
  const side = sideWithRoom(scaledBox(box, scale), isRotating ? (target.box.rotation ?? 0) : rotation, place);
  // 359.7 is rounded to 360 and wraps to `0°`, so `data-zero` is set for it too.
  const degrees = formatRotationDegrees(rotation);
  return (
    <div className="selection__rotate" data-side={side} data-rotating={isRotating || undefined}>
      <div style={{ rotate: `${-rotation}deg` }}>
        <button
          type="button"
          tabIndex={-1}
          aria-label="Rotate (double-click to straighten)"
          data-tip="Drag to rotate - clicks at every 45 degrees. Double-click to straighten."
          onPointerDown={take}
          onDoubleClick={() => target.commit({ rotation: 0 })}
        >
          <Icon of={RotateCw} />
        </button>
        <span className="selection__degrees" data-zero={degrees === '0°' || undefined}>
          {degrees}
        </span>
      </div>
    </div>
  );
};
