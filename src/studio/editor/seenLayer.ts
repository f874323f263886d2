import { useStore } from '../../store';
import { mediaOwnerIdOf, placeAfter, type Size, seenOf } from '../composition';
import { useSourceSize } from '../feeds';
import { guestInLayer, isSharedScreen } from '../remote';
import { useStudio } from '../runtime';
import { type LayerPreview, useLayerPreview } from '../scenes';
import { usePane } from './pane';
import type { ShownLayer } from './shownLayers';

const sized = ({ width = 0, height = 0 }: Partial<Size> = {}): Size | undefined =>
  width > 0 && height > 0 ? { width, height } : undefined;

/** The size of a layer's picture, as soon as it is known. */
const usePictureSize = ({ kind, key, source }: ShownLayer): Size | undefined => {
  const captured = useSourceSize(mediaOwnerIdOf(source));
  const loaded = useStore(usePane().imageSizes, (sizes) => sizes[key]);
  switch (kind) {
    case 'image':
      return loaded;
    // The size in a clip's or page's record counts, whatever size its frames have.
    case 'media':
      return sized(source.metadata) ?? captured;
    case 'web':
      return sized(source);
    case 'remote':
      return captured ?? sized({ width: source.videoWidth, height: source.videoHeight });
    default:
      return captured;
  }
};

type SeenLayer<Layer extends ShownLayer> = {
  /** With the box and the crop that are seen now, even in the middle of a drag. */
  source: Layer['source'];
  /** The same without the drag. */
  atRest: Layer['source'];
  pictureSize: Size | undefined;
  /** Turns a change of what is seen into one of the stored layer. */
  toStore: (change: LayerPreview) => LayerPreview;
};

/** A layer as viewers see it: its picture may have another shape than the one for which the layer was arranged. */
export const useSeenLayer = <Layer extends ShownLayer>(layer: Layer): SeenLayer<Layer> => {
  const { kind, source } = layer as ShownLayer;
  const { orientation } = usePane();
  const preview = useLayerPreview(layer.key);
  const pictureSize = usePictureSize(layer);
  const isGuestScreen = useStudio((state) => {
    const guest = kind === 'remote' ? guestInLayer(state, source) : undefined;
    return guest !== undefined && isSharedScreen(guest);
  });

  const dragged: Layer['source'] = preview ? { ...source, ...preview } : source;
  // These fill their place, whatever the shape of the picture.
  const fillsPlace = isGuestScreen || (kind === 'screen' && source.fillFrame);
  if (kind === 'text' || kind === 'overlay' || fillsPlace)
    return { source: dragged, atRest: source, pictureSize, toStore: (change) => change };
  return {
    source: seenOf(kind, dragged, pictureSize, orientation),
    atRest: seenOf<Layer['source']>(kind, source, pictureSize, orientation),
    pictureSize,
    toStore: (change) => placeAfter(kind, source, change, pictureSize, orientation),
  };
};
