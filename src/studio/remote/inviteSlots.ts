/*
 * Turns an invitation into a relay, so that an expected guest can stand in the same list as those
 * who have arrived. Such a relay starts as waiting, hidden and disabled. Its links come from the
 * answer that created the invitation, so whoever builds it from a later list has to pass the kept
 * links, or its addresses are empty.
 */
import type {
  CreatedInvite,
  InviteRole,
  ListedInvite,
  ProductionRecord,
  WebinarRole,
} from '../../../bridge/guests/production';
import { type InvitationRecord, inviteSlotId } from './relay';

/** The service sends these only once, when an invitation is created. */
export type InviteLinks = {
  code?: string;
  universalLink?: string;
  deepLink?: string;
  /** Only for the link of a webinar. */
  webinarRole?: WebinarRole;
};

/**
 * Built from both ids, so the same invitation gets the same relay id each time it is listed.
 */
export const slotRelayId = (productionId: string, inviteId: string): string => `invite:${productionId}:${inviteId}`;

/** Makes a relay from an invitation. `index` numbers invitations without a name. */
export const inviteToRelay = (
  production: ProductionRecord,
  invite: ListedInvite | CreatedInvite,
  index: number,
  links: InviteLinks = invite as CreatedInvite,
): InvitationRecord => {
  // A blank name at index 0 becomes "Guest Invite 1".
  const name = invite.name?.trim() || `Guest Invite ${index + 1}`;
  const { universalLink = '', deepLink = '' } = links;
  // The role in the invitation itself goes before the one kept with the links.
  const webinarRole = invite.webinarRole ?? links.webinarRole;
  const { invitee, role } = invite as { invitee?: unknown; role?: InviteRole };
  return {
    id: slotRelayId(production.id, invite.id),
    slotId: inviteSlotId(invite.id),
    productionId: production.id,
    inviteId: invite.id,
    ...(invite.name && { inviteName: invite.name }),
    ...(Boolean(invitee) && { inviteeName: name }),
    inviteRequiresAuth: invite.requireVarNeloAuth === true,
    inviteAllowsBackstage: invite.allowBackstageChat === true,
    inviteRole: role ?? 'guest',
    ...(webinarRole && { inviteWebinarRole: webinarRole }),
    inviteStatus: invite.status ?? 'active',
    ...(invite.expiresAt && { inviteExpiresAt: invite.expiresAt }),
    inviteMaxUses: invite.maxUses ?? 1,
    inviteUseCount: invite.useCount ?? 0,
    name,
    guestName: name,
    sourceType: 'mobile-device',
    status: 'waiting',
    viewerLabel: 'Guest invite',
    inviteUrl: universalLink || deepLink,
    webUrl: universalLink,
    appLink: deepLink,
    stage: 'hidden',
    enabled: false,
  };
};
