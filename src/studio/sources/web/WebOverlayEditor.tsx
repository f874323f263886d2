import { useStudio, useStudioActions } from '../../runtime';
import type { WebOverlayEditing } from '../openDialog';
import { WebLayerLibraryDialog } from './WebLayerLibraryDialog';
import { WebOverlayDialog } from './WebOverlayDialog';

/** The library of this computer, on its way to a new overlay. */
export const WebLayerLibrary = () => {
  const { listWebLibrary, forgetWebPage, addWebOverlay, closeSourceDialog } = useStudioActions();
  return (
    <WebLayerLibraryDialog
      listLibrary={listWebLibrary}
      forgetPage={forgetWebPage}
      onPick={addWebOverlay}
      onImport={addWebOverlay}
      onClose={closeSourceDialog}
    />
  );
};

/** The dialog at work on an overlay of the production, or on a new one. */
export const WebOverlayEditor = ({ id, draft }: WebOverlayEditing) => {
  const { addWebOverlaySource, updateWebSourceSettings, reloadWebSource, closeSourceDialog } = useStudioActions();
  const editing = useStudio((state) => state.webSources.find((source) => source.id === id));
  return (
    <WebOverlayDialog
      key={editing?.id ?? draft?.url}
      editing={editing}
      draft={draft}
      onSubmit={(values) => (editing ? updateWebSourceSettings(editing.id, values) : addWebOverlaySource(values))}
      onReloadNow={() => reloadWebSource(id)}
      onClose={closeSourceDialog}
    />
  );
};
