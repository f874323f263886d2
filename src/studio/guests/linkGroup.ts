import type { GuestRelay } from '../remote';
import { guestBusId, type Sound } from '../sound';

/**
 * From now on, a guest keeps the group of their link, whatever becomes of it. The operator's own devices are on stage, and
 * no link changes that.
 */
export const keepLinkGroup = (
  groups: Pick<Sound['guestGroups'], 'keepLinkGroup'>,
  { contributionId = '', contributorUserId, inviteId, inviteUrl, webUrl }: GuestRelay,
  userId: string,
): void => {
  if (contributorUserId !== userId) groups.keepLinkGroup(guestBusId(contributionId), [inviteId, inviteUrl, webUrl]);
};
