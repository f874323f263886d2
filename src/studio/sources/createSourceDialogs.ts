import { onStudioRequest } from '../../config/windowEvents';
import { createStore, type Store } from '../../store';
import type { StudioState } from '../runtime';
import type { OpenSourceDialog, SourceDialogKind } from './openDialog';
import { createTextEditing, type TextOperations } from './text/textEditing';

type Given = { store: Store<StudioState>; canvas: TextOperations };

/** Knows which of the dialogs that add and edit sources is open. */
export const createSourceDialogs = ({ store, canvas }: Given) => {
  const dialog = createStore<OpenSourceDialog>(null);
  const openSourceDialog = (kind: SourceDialogKind) => dialog.update(() => ({ kind }));
  const text = createTextEditing({ store, dialog, texts: canvas });
  const stops = [
    text.dispose,
    onStudioRequest('varnelo:edit-text-source', ({ id }) => text.actions.editTextSource(id)),
    onStudioRequest('varnelo:open-camera-picker', () => openSourceDialog('camera')),
  ];

  return {
    dialog,
    actions: {
      openSourceDialog,
      openAddSource: () => openSourceDialog('add'),
      closeSourceDialog: () => dialog.update(() => null),
      ...text.actions,
    },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
