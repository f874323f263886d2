/*
 * Declares the calls that list, hold, accept or decline invitations to the account. Each may carry
 * a token, and all but `pending` name one invitation by `inviteId`.
 */
import { call, type Namespace, type Result } from '../declaration';
import type { ProductionRecord, Signed } from './production';

/** Somebody else's invitation to the signed-in account. */
export type PendingInvitation = { id: string; [field: string]: unknown };

/**
 * `data` is `unknown`, so callers must narrow it before use; `accept` has a typed answer instead.
 */
type InvitationAnswer = Result<{ status: number; data: unknown }>;

export const invitations = {
  domain: 'invitations',
  members: {
    pending: call<Signed, Result & { invitations: PendingInvitation[] }>(),
    hold: call<Signed & { inviteId: string }, InvitationAnswer>(),
    accept: call<Signed & { inviteId: string }, Result<{ inviteCode: string; production: ProductionRecord | null }>>(),
    decline: call<Signed & { inviteId: string }, InvitationAnswer>(),
  },
} as const satisfies Namespace;
