import type { RelayRecord } from '../../remote';

const GONE = ['offline', 'ended'];

type Situation = {
  /** Where the guest is seen. */
  stage: string;
  /** Their sound goes to viewers, if there are any, and unless they have muted themselves. */
  isHeard: boolean;
  hasViewers: boolean;
};

/** A guest's status in a few words. */
export const relayStatusLabel = (relay: RelayRecord, { stage, isHeard, hasViewers }: Situation): string => {
  const { admissionStatus, tallyStatus, subscribeStatus, status, contributorSelfMuted } = relay;
  // Not "Backstage": viewers hear them as soon as they turn their microphone on.
  const unseen = `${contributorSelfMuted ? 'Muted' : 'Heard'}, not in the picture`;
  if (admissionStatus === 'pending') return 'Approval needed';
  if (admissionStatus === 'declined') return 'Declined';
  if (tallyStatus === 'saving') return 'Updating stage';
  if (stage === 'program') return (isHeard && !contributorSelfMuted) || !hasViewers ? 'On Vero' : 'On Vero, not heard';
  if (stage === 'preview') return isHeard && hasViewers ? unseen : 'In Preview';
  if (subscribeStatus === 'connecting') return 'Connecting';
  if (subscribeStatus === 'connected') return isHeard ? unseen : 'Backstage';
  if (GONE.includes(status)) return 'Disconnected';
  return status === 'waiting' || !status ? 'Waiting' : status;
};
