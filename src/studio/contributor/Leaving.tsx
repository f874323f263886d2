/*
 * Renders a button that opens a question and, once confirmed, starts the disconnect without
 * waiting for it. Whether the question is open is local state; whether a leave is in progress
 * comes from the session, so the button is also disabled when the leave began elsewhere.
 */
import { useState } from 'react';
import { AppModal, Button } from '../../ui';
import { useStudio } from '../runtime';
import { useContributor } from './createContributor';

type LeaveButtonProps = {
  children: string;
  question: { title: string; text: string; acceptText: string; declineText: string };
  isWide?: boolean;
};

/** Asks first, then leaves the show. */
export const LeaveButton = ({ children, question, isWide = false }: LeaveButtonProps) => {
  const isLeaving = useStudio(({ contributorSession }) => contributorSession.phase === 'disconnecting');
  const { disconnectProductionContribution } = useContributor().actions;
  const [isAsking, setAsking] = useState(false);
  const leave = () => {
    // This must be reset: the modal is hidden during `disconnecting` anyway, but would come back
    // after that phase if the flag were still set.
    setAsking(false);
    void disconnectProductionContribution();
  };
  return (
    <>
      <Button isWide={isWide} disabled={isLeaving} onClick={() => setAsking(true)}>
        {children}
      </Button>
      <AppModal
        open={isAsking && !isLeaving}
        {...question}
        acceptKind="air"
        onConfirm={leave}
        onCancel={() => setAsking(false)}
      />
    </>
  );
};
