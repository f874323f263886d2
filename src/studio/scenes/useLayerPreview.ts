import { useStore } from '../../store';
import { useStudioRuntime } from '../runtime';
import type { LayerPreview, SelectionKey } from './canvasPreviews';

/** Where a layer is during a drag, if it is dragged now. Only this layer is drawn again. */
export const useLayerPreview = (key: SelectionKey): LayerPreview | undefined =>
  useStore(useStudioRuntime().previews.store, (previews) => previews[key]);
