/*
 * Turns the list of invitations into notices for the operator, leaving the caller to remember
 * which ids have been told.
 */
import type { ListedInvite } from '../../../bridge/guests/production';

/** Older answers are not announced. */
const IS_NEWS_FOR_MS = 5 * 60_000;

type InvitationNotice = { id: string; title: string; text: string };

/** Notices about people who were invited by name and have declined or not answered. */
export const invitationNotices = (
  invites: readonly ListedInvite[],
  toldIds: ReadonlySet<string>,
  now = Date.now(),
): InvitationNotice[] =>
  invites.flatMap(({ id, name, invitee }) => {
    if (!invitee || toldIds.has(id)) return [];
    const who = name.trim() || 'Your guest';
    // True from the given moment until just under five minutes later: a deadline of 12:00 counts
    // from 12:00 to before 12:05. A missing time parses to NaN, which fails both comparisons.
    const hasJustPassed = (time: string | null) => {
      const since = now - Date.parse(time ?? '');
      return since >= 0 && since < IS_NEWS_FOR_MS;
    };
    if (invitee.response === 'declined' && hasJustPassed(invitee.respondedAt))
      return { id, title: 'Invitation declined', text: `${who} declined your invitation to join the broadcast.` };
    if (invitee.response === 'pending' && hasJustPassed(invitee.respondBy))
      return { id, title: 'No answer', text: `${who} didn't answer your invitation.` };
    return [];
  });
