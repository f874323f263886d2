import type { RelayRecord } from '../../remote';

const GONE = ['offline', 'ended'];
const HEARD = 'Heard, not in the picture';

type Situation = {
  /** Where the guest is seen. */
  stage: string;
  /** Their sound goes to viewers, if there are any. */
  isHeard: boolean;
  hasViewers: boolean;
};

/** A guest's status in a few words. */
export const relayStatusLabel = (relay: RelayRecord, { stage, isHeard, hasViewers }: Situation): string => {
  const { admissionStatus, tallyStatus, subscribeStatus, status } = relay;
  if (admissionStatus === 'pending') return 'Approval needed';
  if (admissionStatus === 'declined') return 'Declined';
  if (tallyStatus === 'saving') return 'Updating stage';
  if (stage === 'program') return isHeard || !hasViewers ? 'On Vero' : 'On Vero, not heard';
  if (stage === 'preview') return isHeard && hasViewers ? HEARD : 'In Preview';
  if (subscribeStatus === 'connecting') return 'Connecting';
  if (subscribeStatus === 'connected') return isHeard ? HEARD : 'Backstage';
  if (GONE.includes(status)) return 'Disconnected';
  return status === 'waiting' || !status ? 'Waiting' : status;
};
