/*
 * Connects the web overlay dialogs to the state and actions of Studio. The library leads to the
 * editor through `addWebOverlay`, with the picked page as a draft or without one. The editor looks
 * up its overlay by id and, depending on whether it finds one, updates that overlay or adds a new
 * one. The question about refreshing stands between the operator and a reload that could disturb
 * the picture.
 */
import { AppModal } from '../../../ui';
import { mediaOwnerIdOf } from '../../composition';
import { useStudio } from '../../runtime';
import { waitingScenes } from '../../scenes';
import { useWebOverlays } from '../../webOverlays';
import { useSourceDialogs } from '../createSourceDialogs';
import type { WebOverlayDraft, WebOverlayEditing } from '../openDialog';
import { WebLayerLibraryDialog } from './WebLayerLibraryDialog';
import { WebOverlayDialog } from './WebOverlayDialog';

/** The pages that were used on this computer, to choose one for a new overlay. */
export const WebLayerLibrary = () => {
  const { listWebLibrary, forgetWebPage } = useWebOverlays().actions;
  const { addWebOverlay, closeSourceDialog } = useSourceDialogs().actions;
  // `onImport` is wrapped so that the click event is not taken for a draft; `onPick` passes its
  // item on as the draft.
  return (
    <WebLayerLibraryDialog
      listLibrary={listWebLibrary}
      forgetPage={forgetWebPage}
      onPick={addWebOverlay}
      onImport={() => addWebOverlay()}
      onClose={closeSourceDialog}
    />
  );
};

/** The dialog for a new overlay, or one of the production. */
export const WebOverlayEditor = ({ id, draft }: WebOverlayEditing) => {
  const { addWebOverlaySource, updateWebSourceSettings } = useWebOverlays().actions;
  const { drafts, actions } = useSourceDialogs();
  // Undefined if no source has this id, as for a new overlay, whose id is empty. That result
  // decides further down between adding and updating.
  const editing = useStudio((state) => state.webSources.find((source) => source.id === id));
  // Compares the media owner instead of the source's own id, and looks through the waiting scenes.
  // For a new overlay it is false.
  const isShared = useStudio((state) =>
    waitingScenes(state).some(({ composition }) =>
      composition.webSources.some((other) => editing && mediaOwnerIdOf(other) === mediaOwnerIdOf(editing)),
    ),
  );
  // Values typed earlier for this id come before the draft that the dialog was opened with. They
  // are kept just for a nonempty id, so the typing for a new overlay is not stored. The key starts
  // the form afresh when another overlay or page is opened.
  return (
    <WebOverlayDialog
      key={editing?.id ?? draft?.url}
      editing={editing}
      isShared={isShared}
      draft={(drafts.get(id) as WebOverlayDraft | undefined) ?? draft}
      onTyped={(typed) => id && drafts.set(id, typed)}
      onSubmit={(values, how) =>
        editing ? updateWebSourceSettings(editing.id, values, how) : addWebOverlaySource(values, how.isWanted)
      }
      onReloadNow={() => actions.refreshWebOverlay(id)}
      onClose={actions.closeSourceDialog}
    />
  );
};

export const RefreshQuestion = ({ id }: { id: string }) => {
  const { reloadWebSource } = useWebOverlays().actions;
  const { closeSourceDialog } = useSourceDialogs().actions;
  return (
    <AppModal
      open
      title="Refresh live web overlay?"
      text="Refreshing may reset the webpage or interrupt the current overlay."
      acceptText="Refresh"
      declineText="Cancel"
      onConfirm={() => {
        reloadWebSource(id);
        closeSourceDialog();
      }}
      onCancel={closeSourceDialog}
    />
  );
};
