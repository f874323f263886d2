/*
 * Feeds the reader one invitee with sound and unsound fields, then breaks each of the two required
 * fields in turn.
 */
import { expect, test } from 'vitest';
import { normalizeProductionInviteInvitee } from './productionInvite';

test('an invitee is read with what is sound, or not at all', () => {
  const invitee = { userId: ' omar ', response: 'accepted', respondBy: '2026-01-01', reason: 7 };
  // The id loses its spaces. The number 7 and the missing `respondedAt` both become null, without
  // costing the whole record.
  expect(normalizeProductionInviteInvitee(invitee)).toEqual({
    userId: 'omar',
    response: 'accepted',
    respondBy: '2026-01-01',
    respondedAt: null,
    reason: null,
  });
  expect(normalizeProductionInviteInvitee({ ...invitee, response: 'maybe' })).toBeNull();
  expect(normalizeProductionInviteInvitee({ ...invitee, userId: '  ' })).toBeNull();
});
