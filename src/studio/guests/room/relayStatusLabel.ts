import type { RelayRecord } from '../../remote';

const GONE = ['offline', 'ended'];

/** A guest's status in a word or two. */
export const relayStatusLabel = (relay: RelayRecord): string => {
  const { admissionStatus, tallyStatus, stage, subscribeStatus, status } = relay;
  if (admissionStatus === 'pending') return 'Approval needed';
  if (admissionStatus === 'declined') return 'Declined';
  if (tallyStatus === 'saving') return 'Updating stage';
  if (stage === 'program') return 'On Vero';
  if (stage === 'preview') return 'In Preview';
  if (subscribeStatus === 'connecting') return 'Connecting';
  if (subscribeStatus === 'connected') return 'Backstage';
  if (GONE.includes(status)) return 'Disconnected';
  return status === 'waiting' || !status ? 'Waiting' : status;
};
