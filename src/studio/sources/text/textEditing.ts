import type { Store } from '../../../store';
import { type TextSource, textSourceChanged, textSourceIsMeaningful } from '../../composition';
import type { StudioState } from '../../runtime';
import type { OpenSourceDialog, TextEditing } from '../openDialog';

export type TextOperations = {
  addTextSource: () => string;
  updateTextSource: (id: string, text: TextEditing['snapshot']) => void;
  removeTextSource: (id: string) => void;
};

type Given = { store: Store<StudioState>; dialog: Store<OpenSourceDialog>; texts: TextOperations };

const wouldLoseWork = ({ isProvisional, snapshot }: TextEditing, text: TextSource): boolean =>
  isProvisional ? textSourceIsMeaningful(text) : textSourceChanged(snapshot, text);

/**
 * Opens and closes the text dialog. Each change is on the canvas at once, so closing the dialog without "Done" has to
 * undo them.
 */
export const createTextEditing = ({ store, dialog, texts }: Given) => {
  const findText = (id: string) => store.getState().textSources.find((text) => text.id === id);
  const editing = () => {
    const open = dialog.getState();
    return open?.kind === 'text' ? open : undefined;
  };
  const close = () => dialog.update(() => null);
  const ask = (isAskingToDiscard: boolean) =>
    dialog.update((open) => (open?.kind === 'text' ? { ...open, isAskingToDiscard } : open));

  const edit = (id: string, isProvisional: boolean) => {
    const text = findText(id);
    if (!text || editing()?.id === id) return;
    const snapshot = { name: text.name, content: text.content, style: text.style };
    dialog.update(() => ({ kind: 'text', id, isProvisional, snapshot, isAskingToDiscard: false }));
  };

  const discardTextEdit = () => {
    const open = editing();
    if (!open) return;
    close();
    if (open.isProvisional) texts.removeTextSource(open.id);
    else texts.updateTextSource(open.id, open.snapshot);
  };

  const dismissTextEdit = () => {
    const open = editing();
    const text = open && findText(open.id);
    if (!open || !text) return;
    if (wouldLoseWork(open, text)) ask(true);
    else if (open.isProvisional) discardTextEdit();
    else close();
  };

  return {
    addAndEditText: () => edit(texts.addTextSource(), true),
    editTextSource: (id: string) => edit(id, false),
    dismissTextEdit,
    discardTextEdit,
    keepEditingText: () => ask(false),
  };
};
