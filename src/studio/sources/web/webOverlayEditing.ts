/*
 * Decides which web overlay dialog is open by replacing the state of the shared dialog store.
 * Adding and editing open the same dialog, told apart by an empty or a given id. A refresh reloads
 * the page at once, unless viewers could notice it; then it opens a question instead, and the
 * reload is left to the answer.
 */
import type { Store } from '../../../store';
import { isAtWork, type StudioState } from '../../runtime';
import { needsRefreshConfirmation, type WebOverlays } from '../../webOverlays';
import type { OpenSourceDialog, WebOverlayDraft } from '../openDialog';

type Given = {
  store: Store<StudioState>;
  dialog: Store<OpenSourceDialog>;
  webOverlays: Pick<WebOverlays, 'isOnVero'> & { actions: Pick<WebOverlays['actions'], 'reloadWebSource'> };
};

/** Opens the dialogs of web overlays. */
export const createWebOverlayEditing = ({ store, dialog, webOverlays }: Given) => ({
  /** `draft` has the settings of a page that was used before. */
  addWebOverlay: (draft?: WebOverlayDraft) => dialog.update(() => ({ kind: 'web-overlay', id: '', draft })),
  editWebOverlay: (id: string) => dialog.update(() => ({ kind: 'web-overlay', id })),
  refreshWebOverlay: (id: string) => {
    const state = store.getState();
    const source = state.webSources.find((overlay) => overlay.id === id);
    const isLive = isAtWork(state);
    // While Studio is at work, an overlay on Vero leads to the question even if
    // `needsRefreshConfirmation` does not ask for it. An id without a source skips the question
    // and goes straight to the reload.
    const isSeen = source && (needsRefreshConfirmation(isLive, source) || (isLive && webOverlays.isOnVero(id)));
    if (isSeen) dialog.update(() => ({ kind: 'refresh-web-overlay', id }));
    else webOverlays.actions.reloadWebSource(id);
  },
});
