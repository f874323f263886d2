import { useStore } from '../../store';
import type { LayerPreview, SelectionKey } from './canvasPreviews';
import { useCanvas } from './createCanvas';

/** Where a layer is during a drag, if it is dragged now. Only this layer is drawn again. */
export const useLayerPreview = (key: SelectionKey): LayerPreview | undefined =>
  useStore(useCanvas().previews.store, (previews) => previews[key]);
