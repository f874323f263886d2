/*
 * Connects the filters panel to the canvas for one camera or media source. A finished change goes
 * to setSourceFilters and a slider's passing values to previewSourceFilters, both worked out from
 * the chain that the canvas holds at that moment.
 */
import { useStudio } from '../../runtime';
import { type FilteredSource, useCanvas, useLayerPreview } from '../../scenes';
import { useSourceDialogs } from '../createSourceDialogs';
import { FiltersPanel } from './FiltersPanel';

/**
 * One shared array, so that a source without filters gets the same value on each drawing.
 */
const NO_FILTERS: never[] = [];

/** The filters panel for a source of the production. */
export const SourceFilters = ({ target }: { target: FilteredSource }) => {
  const { kind, id } = target;
  const canvas = useCanvas().actions;
  const dialogs = useSourceDialogs().actions;
  const source = useStudio(({ cameraSources, mediaSources }) =>
    (kind === 'camera' ? cameraSources : mediaSources).find((layer) => layer.id === id),
  );
  // While a preview holds filters, they are shown in place of the stored ones, so the controls
  // follow the drag.
  const preview = useLayerPreview(`${kind}:${id}`);
  if (!source) return null;
  return (
    <FiltersPanel
      title={source.name}
      isLocked={source.locked === true}
      filters={preview?.filters ?? source.filters ?? NO_FILTERS}
      onChange={(change) => canvas.setSourceFilters(target, change(canvas.getSourceFilters(target)))}
      onSlide={(change) => canvas.previewSourceFilters(target, change(canvas.getSourceFilters(target)))}
      onPickFile={dialogs.chooseFilterFile}
      onClose={dialogs.closeSourceDialog}
    />
  );
};
