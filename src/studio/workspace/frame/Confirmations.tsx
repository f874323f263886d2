import { useEffect } from 'react';
import { AppModal } from '../../../ui';
import { useStudio, useStudioRuntime } from '../../runtime';
import { type Confirmation, deletableSourceOf, questionOf } from './questions';
import { useStudioUi, useStudioUiState } from './workspaceUi';

const Ask = ({ confirmation }: { confirmation: Confirmation }) => {
  const { store, actions } = useStudioRuntime();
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
        return actions.endVero();
      case 'source':
        return deletableSourceOf(state, confirmation.selectionKey)?.remove(actions);
      case 'scene':
        return actions.deleteScene(confirmation.sceneId);
      case 'all-scenes':
        return actions.deleteAllScenes();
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
