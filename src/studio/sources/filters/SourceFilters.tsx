import { useStudio, useStudioActions } from '../../runtime';
import { type FilteredSource, useLayerPreview } from '../../scenes';
import { FiltersPanel } from './FiltersPanel';

const NO_FILTERS: never[] = [];

/** The filters panel at work on a source of the production. */
export const SourceFilters = ({ target }: { target: FilteredSource }) => {
  const { kind, id } = target;
  const { setSourceFilters, previewSourceFilters, chooseFilterFile, closeSourceDialog } = useStudioActions();
  const source = useStudio(({ cameraSources, mediaSources }) =>
    (kind === 'camera' ? cameraSources : mediaSources).find((layer) => layer.id === id),
  );
  const preview = useLayerPreview(`${kind}:${id}`);
  if (!source) return null;
  return (
    <FiltersPanel
      title={source.name}
      isLocked={source.locked === true}
      filters={preview?.filters ?? source.filters ?? NO_FILTERS}
      onChange={(filters) => setSourceFilters(target, filters)}
      onSlide={(filters) => previewSourceFilters(target, filters)}
      onPickFile={chooseFilterFile}
      onClose={closeSourceDialog}
    />
  );
};
