import { useEffect } from 'react';
import { AppModal } from '../../../ui';
import { useBroadcast } from '../../broadcast';
import { type Confirmation, useStudioUi, useStudioUiState } from '../../desk';
import { useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { deletableSourceOf, questionOf } from './questions';

const Ask = ({ confirmation }: { confirmation: Confirmation }) => {
  const store = useStudioStore();
  const canvas = useCanvas().actions;
  const { endVero } = useBroadcast().actions;
  const { closeConfirmation, closeSurface } = useStudioUi();
  const question = questionOf(
    confirmation,
    useStudio((state) => state),
  );
  const isMoot = question === undefined;
  useEffect(() => {
    if (isMoot) closeConfirmation();
  }, [isMoot, closeConfirmation]);
  if (!question) return null;

  const accept = () => {
    closeConfirmation();
    const state = store.getState();
    switch (confirmation.about) {
      case 'end-vero':
        closeSurface();
        return endVero();
      case 'source':
        return deletableSourceOf(state, confirmation.selectionKey)?.remove(canvas);
      case 'scene':
        return canvas.deleteScene(confirmation.sceneId);
      case 'all-scenes':
        return canvas.deleteAllScenes();
    }
  };
  return (
    <AppModal
      open
      {...question}
      acceptKind={confirmation.about === 'end-vero' ? 'air' : 'danger'}
      onConfirm={accept}
      onCancel={closeConfirmation}
    />
  );
};

/** The questions that stand before the end of a broadcast and before what is removed. */
export const Confirmations = () => {
  const confirmation = useStudioUiState((state) => state.confirmation);
  const question = useStudioUiState((state) => state.question);
  return (
    <>
      {confirmation && <Ask confirmation={confirmation} />}
      {question && <AppModal {...question} />}
    </>
  );
};
