/*
 * Shows the questions that the interface state holds: a confirmation, whose wording and action are
 * worked out here, or a ready-made question passed straight to a modal. For a confirmation, the
 * wording is derived from the live studio state on each render, so the dialog closes itself once
 * its subject is gone. Accepting closes the dialog first and then runs the one action that matches
 * the subject.
 */
import { useEffect, useState } from 'react';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useBroadcast } from '../../broadcast';
import { useGuests } from '../../guests';
import { useProgram } from '../../program';
import { type StudioState, useNotices, useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { type Confirmation, useStudioUi, useStudioUiState } from '../../selection';
import { removeSources, sceneOnCanvas } from '../../sources';
import { deletableSourceOf, questionOf } from './questions';

const Ask = ({ confirmation }: { confirmation: Confirmation }) => {
  const store = useStudioStore();
  const canvas = useCanvas().actions;
  const guests = useGuests().actions;
  const { showNoticeModal } = useNotices().actions;
  const { endVero } = useBroadcast().actions;
  const { closeConfirmation, closeSurface } = useStudioUi();
  const takenId = useStore(useProgram().onAir, ({ sceneId }) => sceneId);
  const question = questionOf(
    confirmation,
    useStudio((state) => state),
    takenId,
  );
  const scene = useStudio(sceneOnCanvas);
  // useState takes its argument on the first render only, so this keeps the scene that was on the
  // canvas when the dialog appeared, while scene goes on following the state.
  const [askedIn] = useState(scene);
  // A copied scene has the same sources, but the operator has not asked about them.
  const isMoot = question === undefined || (confirmation.about === 'source' && scene !== askedIn);
  // The store is updated in an effect because rendering must not change it. Until that has
  // happened, the null return below keeps the outdated question off the screen.
  useEffect(() => {
    if (isMoot) closeConfirmation();
  }, [isMoot, closeConfirmation]);
  if (!question || isMoot) return null;

  // Looks the source up again in the state at the moment of accepting and does nothing if it can
  // no longer be deleted. A notice returned by the removal is shown in a modal.
  const removeSource = async (state: StudioState, selectionKey: string) => {
    const source = deletableSourceOf(state, selectionKey);
    if (!source) return;
    const notice = await removeSources([{ name: source.name, remove: () => source.remove({ canvas, guests }) }]);
    if (notice) showNoticeModal(notice);
  };
  const accept = () => {
    closeConfirmation();
    const state = store.getState();
    switch (confirmation.about) {
      case 'end-vero':
        closeSurface();
        return endVero();
      case 'source':
        return removeSource(state, confirmation.selectionKey);
      case 'scene':
        return canvas.deleteScene(confirmation.sceneId, takenId);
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

/** Asks before a broadcast ends or something is deleted. */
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
