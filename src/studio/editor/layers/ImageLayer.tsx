/*
 * Shows a picture layer, and gives a new picture its first box. The order matters: the image loads
 * hidden and reports its natural size, and once that size is known, a layer without a box gets one
 * through a commit. A failed address shows a notice instead. A handle for moving appears over the
 * picture for a short time.
 */
import { ImageOff, Move } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Button } from '../../../ui';
import type { Size } from '../../composition';
import { canEditSource, type SelectionKey, useCanvas, useSourceTransformActive } from '../../scenes';
import { useStudioUiState } from '../../selection';
import { usePane } from '../pane';
import { useSeenLayer } from '../seenLayer';
import { selectionTargetOf } from '../selectionTarget';
import type { ShownLayer } from '../shownLayers';
import { firstImageBox } from './firstImageBox';
import { LayerBox } from './LayerBox';
import { LayerNotice } from './LayerNotice';
import { croppedPictureStyle } from './picture';
import { useStillPicture } from './useStillPicture';

const HANDLE_OF_NEW_PICTURE_MS = 3000;
const HANDLE_AFTER_MOVE_MS = 2000;

/** Shows for a moment that a picture can be moved, even if it is mostly transparent. The layer handles the press. */
const MoveHandle = ({ layerKey, rotation = 0 }: { layerKey: SelectionKey; rotation?: number }) => {
  const isSelected = useStudioUiState((state) => state.selectedElement === layerKey);
  const isMoving = useSourceTransformActive(layerKey);
  const [isShown, setShown] = useState(true);
  // A ref, because a new duration must not cause a render. The effect reads it when the timer
  // starts.
  const shownForMs = useRef(HANDLE_OF_NEW_PICTURE_MS);
  // While the layer moves, no timer runs and the handle stays. When the movement ends, the effect
  // runs again and hides the handle after 2 seconds instead of the first 3.
  useEffect(() => {
    if (isMoving) {
      shownForMs.current = HANDLE_AFTER_MOVE_MS;
      return setShown(true);
    }
    const timer = setTimeout(setShown, shownForMs.current, false);
    return () => clearTimeout(timer);
  }, [isMoving]);
  // The timer runs whether or not the layer is selected, so a layer that is selected later shows
  // no handle until it is moved.
  if (!isSelected || !isShown) return null;
  return (
    <Button
      className="layer__move"
      size="s"
      icon={Move}
      aria-label="Move image layer"
      tabIndex={-1}
      style={{ rotate: `${-rotation}deg` }}
    >
      Move
    </Button>
  );
};

export const ImageLayer = ({ layer }: { layer: ShownLayer<'image'> }) => {
  const { key } = layer;
  const { source, pictureSize } = useSeenLayer(layer);
  const { url } = source;
  const picture = useStillPicture(url);
  const { frame, scale, imageSizes } = usePane();
  const actions = useCanvas().actions;
  // Holds the address and not a flag, so that a layer with a new address is tried again without a
  // reset.
  const [failedUrl, setFailedUrl] = useState<string>();
  // A width or height of 0 means that the layer has not been given its place yet.
  const hasBox = source.w > 0 && source.h > 0;

  // Reads the newest source, frame and scale without making them dependencies: a zoom of the pane
  // must not run the effect.
  const giveBox = useEffectEvent((loaded: Size) =>
    selectionTargetOf(layer, actions).commit(firstImageBox(source, loaded, frame, scale)),
  );
  // Ends by itself: after the commit the source has a box, and a size that the operator chose is
  // not overwritten.
  useEffect(() => {
    if (pictureSize && !hasBox) giveBox(pictureSize);
  }, [pictureSize, hasBox]);

  return (
    <LayerBox layer={layer}>
      {!url || failedUrl === url ? (
        <LayerNotice icon={ImageOff} title={source.name} text="This picture cannot be loaded." isAlert />
      ) : (
        <img
          className="layer__picture"
          src={picture}
          alt="Custom scene layer"
          draggable={false}
          // Until its size is known, it would be stretched.
          hidden={!pictureSize}
          style={pictureSize && croppedPictureStyle(source, pictureSize, scale)}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
            imageSizes.update((sizes) => ({ ...sizes, [key]: { width, height } }))
          }
          onError={() => setFailedUrl(url)}
        />
      )}
      {canEditSource(source) && <MoveHandle key={url} layerKey={key} rotation={source.rotation} />}
    </LayerBox>
  );
};
