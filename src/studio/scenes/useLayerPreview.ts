import { useStore } from '../../store';
import type { LayerPreview, SelectionKey } from './canvasPreviews';
import { useCanvas } from './createCanvas';

/** The preview of a layer while it is dragged. Only this layer is drawn again. */
export const useLayerPreview = (key: SelectionKey): LayerPreview | undefined =>
  useStore(useCanvas().previews.store, (previews) => previews[key]);
