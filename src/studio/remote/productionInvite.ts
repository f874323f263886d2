/**
 * Turns an unknown value into a typed invitee, and answers from an invitation's status whether it
 * is active or used. A bad required field rejects the whole record, while a bad optional one
 * becomes null.
 */
const RESPONSES = ['pending', 'accepted', 'declined'] as const;

/** The person whom an invitation was made for. */
export type ProductionInvitee = {
  userId: string;
  response: (typeof RESPONSES)[number];
  respondBy: string | null;
  respondedAt: string | null;
  reason: string | null;
};

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

export const normalizeProductionInviteInvitee = (value: unknown): ProductionInvitee | null => {
  if (typeof value !== 'object' || value === null) return null;
  const raw = value as Record<string, unknown>;
  const userId = textOrNull(raw.userId)?.trim();
  // Taking the match from the list, not from the input, gives the narrow type without a cast.
  const response = RESPONSES.find((known) => known === raw.response);
  if (!userId || !response) return null;
  return {
    userId,
    response,
    respondBy: textOrNull(raw.respondBy),
    respondedAt: textOrNull(raw.respondedAt),
    reason: textOrNull(raw.reason),
  };
};

type Invite = { status?: unknown };
export const isInviteActive = ({ status }: Invite): boolean => status === 'active';
/**
 * The comparison is strict, so an invitation without a status counts as neither, unlike in
 * `isOpenInvite`.
 */
export const isInviteActiveOrUsed = (invite: Invite): boolean => isInviteActive(invite) || invite.status === 'used';
