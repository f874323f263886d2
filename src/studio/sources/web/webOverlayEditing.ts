import type { Store } from '../../../store';
import { isBroadcasting, type StudioState } from '../../runtime';
import { needsRefreshConfirmation } from '../../webOverlays';
import type { OpenSourceDialog, WebOverlayDraft } from '../openDialog';

type Given = { store: Store<StudioState>; dialog: Store<OpenSourceDialog>; reloadWebSource: (id: string) => void };

/** What leads to the dialogs of web overlays. */
export const createWebOverlayEditing = ({ store, dialog, reloadWebSource }: Given) => ({
  /** A page that was used before brings its setup. */
  addWebOverlay: (draft?: WebOverlayDraft) => dialog.update(() => ({ kind: 'web-overlay', id: '', draft })),
  editWebOverlay: (id: string) => dialog.update(() => ({ kind: 'web-overlay', id })),
  refreshWebOverlay: (id: string) => {
    const state = store.getState();
    const source = state.webSources.find((overlay) => overlay.id === id);
    const isLive = isBroadcasting(state) || state.isRecordingLocal;
    if (source && needsRefreshConfirmation(isLive, source)) dialog.update(() => ({ kind: 'refresh-web-overlay', id }));
    else reloadWebSource(id);
  },
});
