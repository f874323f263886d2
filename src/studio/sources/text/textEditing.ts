import { type Store, watch } from '../../../store';
import { type TextSource, textSourceChanged, textSourceIsMeaningful } from '../../composition';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import { type Canvas, type CanvasChange, createAutomaticChanges } from '../../scenes';
import type { OpenSourceDialog, TextEditing } from '../openDialog';

export type TextOperations = {
  addTextSource: () => string;
  updateTextSource: (id: string, text: TextEditing['snapshot']) => void;
  removeTextSource: (id: string) => void;
};

type Given = {
  store: Store<StudioState>;
  dialog: Store<OpenSourceDialog>;
  texts: TextOperations;
  /** Ends the step of undo that the edit belongs to. */
  endStep: () => void;
  changeHistory: Canvas['changeHistory'];
};

const snapshotOf = ({ name, content, style }: TextSource): TextEditing['snapshot'] => ({ name, content, style });

const wouldLoseWork = ({ isProvisional, snapshot }: TextEditing, text: TextSource): boolean =>
  isProvisional ? textSourceIsMeaningful(text) : textSourceChanged(snapshot, text);

const withoutUntouched =
  (id: string): CanvasChange =>
  (canvas) => {
    const text = canvas.textSources.find((one) => one.id === id);
    if (!text || textSourceIsMeaningful(text)) return canvas;
    return {
      ...canvas,
      textSources: canvas.textSources.filter((other) => other !== text),
      layerOrder: canvas.layerOrder.filter((other) => other !== id),
    };
  };

/**
 * Opens and closes the text dialog. Each change is on the canvas at once, so closing the dialog without "Done" has to
 * undo them.
 */
export const createTextEditing = ({ store, dialog, texts, endStep, changeHistory }: Given) => {
  const { everywhere } = createAutomaticChanges({ store, changeHistory });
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
    const open = editing();
    if (!text || open?.id === id) return;
    dialog.update(() => ({ kind: 'text', id, isProvisional, snapshot: snapshotOf(text), isAskingToDiscard: false }));
  };

  let newTextId: string | undefined;
  /**
   * A new text that is still empty goes with its dialog, however that closes: nobody sees it, but it would take the
   * presses on what lies below. After a change of scene it is not on the canvas any more.
   */
  const followDialog = () => {
    const open = editing();
    const before = newTextId;
    newTextId = open?.isProvisional ? open.id : undefined;
    if (before && open?.id !== before) everywhere(withoutUntouched(before));
  };

  /** Viewers read the text now, so discarding later changes must not take it away from them. */
  const keepTaken = () => {
    const open = editing();
    const text = open && findText(open.id);
    // Without a TAKE by hand, viewers see every letter.
    if (!text || isCanvasOnVero(store.getState())) return;
    endStep();
    // They cannot read an empty one.
    const isProvisional = open.isProvisional && !textSourceIsMeaningful(text);
    dialog.update(() => ({ ...open, isProvisional, snapshot: snapshotOf(text) }));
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
    else close();
  };
  const stops = [watch(store, ({ programTakeEpoch }) => programTakeEpoch, keepTaken), dialog.subscribe(followDialog)];

  return {
    actions: {
      addAndEditText: () => edit(texts.addTextSource(), true),
      editTextSource: (id: string) => edit(id, false),
      dismissTextEdit,
      discardTextEdit,
      keepEditingText: () => ask(false),
      /** For "Done", which also keeps a text that is still empty. */
      keepText: () => {
        dialog.update((open) => (open?.kind === 'text' ? { ...open, isProvisional: false } : open));
        close();
      },
      /** For an operator who goes on with another source. */
      finishTextEdit: () => {
        if (!editing()) return;
        endStep();
        close();
      },
    },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
