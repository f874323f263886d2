/*
 * Binds the text dialog to one text of the production and decides how editing ends. Changes go to
 * the canvas actions as they are made, while slider values go through a preview that is laid over
 * the stored text. Selecting another element finishes the edit; dismissing and discarding are left
 * to the dialog actions, which set the flag for the question shown here.
 */
import { useEffect } from 'react';
import { AppModal } from '../../../ui';
import { useStudio, watch } from '../../runtime';
import { useCanvas, useLayerPreview } from '../../scenes';
import { useStudioUi } from '../../selection';
import { useSourceDialogs } from '../createSourceDialogs';
import type { TextEditing } from '../openDialog';
import { TextSourceDialog } from './TextSourceDialog';

/** The dialog that edits a text of the production. */
export const TextEditor = ({ id, isProvisional, isAskingToDiscard }: TextEditing) => {
  const canvas = useCanvas().actions;
  const dialogs = useSourceDialogs().actions;
  const source = useStudio((state) => state.textSources.find((text) => text.id === id));
  const preview = useLayerPreview(`text:${id}`);
  const { store: ui } = useStudioUi();
  // The edit ends only when a different element is selected. Clearing the selection, or selecting
  // this text itself, leaves the dialog open.
  useEffect(
    () =>
      watch(
        ui,
        ({ selectedElement }) => selectedElement,
        (selected) => selected && selected !== `text:${id}` && dialogs.finishTextEdit(),
      ),
    [ui, id, dialogs],
  );
  // The text can disappear while it is edited, for example when it is removed. The return must
  // stay below the hooks, because React needs the same hooks on each render.
  if (!source) return null;

  return (
    <>
      <TextSourceDialog
        source={{ ...source, ...preview }}
        onChange={(change) => canvas.updateTextSource(id, change)}
        onSlide={(change) => canvas.previewTextSourceBox(id, { style: { ...source.style, ...change } })}
        onStyle={(style) => canvas.updateTextSource(id, { style })}
        onDone={dialogs.keepText}
        onDismiss={dialogs.dismissTextEdit}
      />
      <AppModal
        open={isAskingToDiscard}
        title={isProvisional ? 'Discard this text source?' : 'Discard these changes?'}
        text={isProvisional ? 'The new text is removed.' : 'Your changes to this text are taken back.'}
        acceptText="Discard"
        declineText="Keep editing"
        acceptKind="danger"
        onConfirm={dialogs.discardTextEdit}
        onCancel={dialogs.keepEditingText}
      />
    </>
  );
};
