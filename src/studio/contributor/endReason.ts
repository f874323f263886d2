import type { ContributionRecord } from '../../../bridge/guests/production';
import { RefusedCall } from '../guests';

const ENDED = 'The live you joined has ended.';
const REASONS = {
  'production-ended': ENDED,
  'host-gone': ENDED,
  declined: 'The host did not let you in.',
  revoked: 'The host ended your part in this live.',
  away: 'You were disconnected from the live for too long, so your part in it ended.',
};
export type EndReason = keyof typeof REASONS;

const FORBIDDEN = 403;
const isReason = (given: unknown): given is EndReason => typeof given === 'string' && Object.hasOwn(REASONS, given);

/** The reason if the service says that Studio's part in the show has ended. */
export const reasonInAnswer = ({ status, endedReason }: ContributionRecord): EndReason | undefined => {
  if (status === 'revoked') return 'revoked';
  return status === 'disconnected' && isReason(endedReason) ? endedReason : undefined;
};
export const reasonInRefusal = (failure: unknown): EndReason | undefined => {
  if (!(failure instanceof RefusedCall)) return undefined;
  // These words are the service's own, even in a plain text, whose status may be that of a portal or proxy.
  if (/production has ended/i.test(failure.message)) return 'production-ended';
  if (/not let you in/i.test(failure.message)) return 'declined';
  return failure.status === FORBIDDEN ? 'revoked' : undefined;
};

export const veroEndedNotice = (reason: EndReason, isWaitingAtDoor: boolean) =>
  reason === 'host-gone' && isWaitingAtDoor
    ? { title: 'Nobody has let you in', text: 'The host is not there. Open the link again later.' }
    : { title: 'Vero ended', text: REASONS[reason] };
