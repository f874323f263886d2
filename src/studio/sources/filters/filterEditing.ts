/*
 * Opens the filters dialog for a source that exists, and lets the operator choose a file for a
 * filter. The chosen path comes back as a local media address for the filter's settings.
 */
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { FilterFileKind } from '../../../../bridge/media/images';
import { localMediaUrl } from '../../../config/localMedia';
import type { Store } from '../../../store';
import type { Notices, StudioState } from '../../runtime';
import type { FilteredSource } from '../../scenes';
import type { OpenSourceDialog } from '../openDialog';

type Given = {
  store: Store<StudioState>;
  dialog: Store<OpenSourceDialog>;
  assets: VarNeloBridge['assets'];
  notices: Pick<Notices, 'showNoticeModal'>;
};

/** Opens the filters of a source, and imports the files that they need. */
export const createFilterEditing = ({ store, dialog, assets, notices }: Given) => {
  const isThere = ({ kind, id }: FilteredSource) => {
    const { cameraSources, mediaSources } = store.getState();
    return (kind === 'camera' ? cameraSources : mediaSources).some((source) => source.id === id);
  };
  const openSourceFilters = ({ kind, id }: FilteredSource) => {
    const target = { kind, id };
    // A source that is no longer in the state opens nothing, and a dialog that is already open
    // stays.
    if (isThere(target)) dialog.update(() => ({ kind: 'filters', target }));
  };

  /** Returns the address of the imported copy, or an empty text. */
  const chooseFilterFile = async (kind: FilterFileKind): Promise<string> => {
    const chosen = await assets?.chooseFilterFile?.({ kind });
    if (chosen?.ok) return localMediaUrl(chosen.filePath);
    // Cancelling is no failure and shows no notice. If the bridge lacks this function, the result
    // is undefined, which counts as a failure and shows the general text.
    if (!chosen?.canceled)
      notices.showNoticeModal({
        title: 'That file cannot be used',
        text: chosen?.message || 'The file could not be read.',
      });
    return '';
  };

  return { openSourceFilters, chooseFilterFile };
};
