/*
 * Turns untyped answers about productions into values that the rest of the host code can rely on.
 * An invitation is rebuilt field by field, with its invitee as a nested step, while a backstage
 * message is only tested and passed on as it came. An incomplete invitation gives `undefined`, but
 * an incomplete invitee merely becomes `null` inside a valid invitation.
 */
import type { BackstageMessage, Invitee, ListedInvite } from '../../bridge/guests/production';
import { fieldsOf, isRecord, textOf } from '../../bridge/reading';

const INVITE_STATUSES = ['active', 'used', 'expired', 'revoked'] as const;
export const WEBINAR_ROLES = ['attendee', 'speaker', 'cohost'] as const;
const RESPONSES = ['pending', 'accepted', 'declined'] as const;

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
/**
 * Accepts whole numbers from `least` upwards and converts nothing: `countFrom(1, 0)`,
 * `countFrom(1, 2.5)` and `countFrom(1, '3')` all give `undefined`.
 */
const countFrom = (least: number, value: unknown): number | undefined =>
  typeof value === 'number' && Number.isInteger(value) && value >= least ? value : undefined;

const normalizeInvitee = (value: unknown): Invitee | null => {
  const { userId: given, response: said, respondBy, respondedAt, reason } = fieldsOf(value);
  const userId = textOf(given).trim();
  const response = RESPONSES.find((known) => known === said);
  if (!userId || !response) return null;
  const times = { respondBy: textOrNull(respondBy), respondedAt: textOrNull(respondedAt) };
  return { userId, response, ...times, reason: textOrNull(reason) };
};

/** Reads an invitation as it appears in lists. `undefined` when it is incomplete or belongs to another production. */
export const normalizeInvite = (value: unknown, productionId: string): ListedInvite | undefined => {
  const given = fieldsOf(value);
  const trimmed = (field: string) => textOf(given[field]).trim();
  const [id, expiresAt, createdAt] = ['id', 'expiresAt', 'createdAt'].map(trimmed);
  const status = INVITE_STATUSES.find((known) => known === trimmed('status'));
  const maxUses = countFrom(1, given.maxUses);
  const useCount = countFrom(0, given.useCount);
  // The counts are compared with `undefined` because a `useCount` of 0 is valid: it belongs to an
  // invitation that nobody has used yet.
  if (!id || !expiresAt || !createdAt || !status || maxUses === undefined || useCount === undefined) return undefined;
  if (trimmed('productionId') !== productionId) return undefined;
  // Any role other than the exact word 'manager' becomes 'guest'. A manager may use the backstage
  // chat even if the flag is not set.
  const isManager = given.role === 'manager';
  const webinarRole = WEBINAR_ROLES.find((known) => known === given.webinarRole);
  return {
    id,
    productionId,
    name: textOf(given.name),
    requireVarNeloAuth: given.requireVarNeloAuth === true,
    allowBackstageChat: given.allowBackstageChat === true || isManager,
    role: isManager ? 'manager' : 'guest',
    status,
    expiresAt,
    maxUses,
    useCount,
    createdAt,
    revokedAt: textOrNull(given.revokedAt),
    invitee: normalizeInvitee(given.invitee),
    ...(webinarRole && { webinarRole }),
  };
};

export const isBackstageMessage = (value: unknown): value is BackstageMessage => {
  const { id, productionId, body, sender: given } = fieldsOf(value);
  const sender = fieldsOf(given);
  // The ids must contain more than spaces, but `body` and the sender's name may be empty strings.
  return (
    [id, productionId, sender.userId].every((text) => textOf(text).trim() !== '') &&
    [body, sender.name].every((text) => typeof text === 'string') &&
    isRecord(given) &&
    (sender.role === 'owner' || sender.role === 'contributor')
  );
};
