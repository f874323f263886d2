/*
 * Checks which query strings yield an invite code, and in what form.
 */
import { expect, test } from 'vitest';
import { productionInviteCodeFromGuestSearch } from './GuestRouteUnavailable';

// An empty code gives way to inviteCode, but an unusable one does not.
test.each([
  ['?code=ab-cd-12-34', 'ABCD1234'],
  ['?inviteCode=XYZ12', ''],
  ['?code=AB&inviteCode=ABCDEF12', ''],
  ['?code=&inviteCode=abcdef', 'ABCDEF'],
  [`?code=${'A'.repeat(33)}`, ''],
])('%s leads to the invite "%s"', (search, code) => {
  expect(productionInviteCodeFromGuestSearch(search)).toBe(code);
});
