import { AppModal } from '../../../ui';
import { textSourceChanged } from '../../composition';
import { useStudio, useStudioActions } from '../../runtime';
import { useLayerPreview } from '../../scenes';
import type { TextEditing } from '../openDialog';
import { TextSourceDialog } from './TextSourceDialog';

/** The text dialog at work on a source of the production. */
export const TextEditor = ({ id, isProvisional, snapshot, isAskingToDiscard }: TextEditing) => {
  const actions = useStudioActions();
  const source = useStudio((state) => state.textSources.find((text) => text.id === id));
  const preview = useLayerPreview(`text:${id}`);
  if (!source) return null;

  return (
    <>
      <TextSourceDialog
        source={{ ...source, ...preview }}
        hasChanges={!isProvisional && textSourceChanged(snapshot, source)}
        onChange={(change) => actions.updateTextSource(id, change)}
        onSlide={(change) => actions.previewTextSourceBox(id, { style: { ...source.style, ...change } })}
        onStyle={(style) => actions.updateTextSource(id, { style })}
        onDone={actions.closeSourceDialog}
        onDismiss={actions.dismissTextEdit}
      />
      <AppModal
        open={isAskingToDiscard}
        title={isProvisional ? 'Discard this text source?' : 'Discard these changes?'}
        text="Are you sure you want to close without saving the changes?"
        acceptText="Discard"
        declineText="Keep editing"
        onConfirm={actions.discardTextEdit}
        onCancel={actions.keepEditingText}
      />
    </>
  );
};
