/*
 * Checks how the personal info form turns an account into editable fields and changes into
 * requests, and when an account counts as having a password.
 */
import { expect, test } from 'vitest';
import type { StudioUser } from '../../runtime';
import { changedInfo, hasOwnPassword, personalInfoFromUser, updatesFor } from './personalInfo';

const user = {
  id: 'ines',
  fullName: 'Inés Gil',
  nickname: 'ines',
  email: 'ines@example.com',
  phoneNumber: '+34600000000',
  birthday: '29/02/1992',
} as unknown as StudioUser;
const saved = personalInfoFromUser(user);

test('only changed fields are sent, in the format of the service', () => {
  const changed = changedInfo(saved, { ...saved, birthday: '1990-12-01', nickname: 'ines.live' });
  // The birthday goes from year first to day first, and both fields share one request.
  expect(updatesFor(changed)).toEqual([{ nickname: 'ines.live', birthday: '01/12/1990' }]);
  // The form relies on this empty object to disable its save button.
  expect(changedInfo(saved, saved)).toEqual({});
});

test('a new phone number and a new email address are sent separately, each with its own code', () => {
  const draft = { ...saved, fullName: 'Inés', email: 'new@example.com', phoneNumber: '+34611111111' };
  // The name travels with the phone number, and the address follows alone.
  expect(updatesFor(changedInfo(saved, draft))).toEqual([
    { fullName: 'Inés', phoneNumber: '+34611111111' },
    { email: 'new@example.com' },
  ]);
  // Without a new phone number, the address can share a request with other fields.
  expect(updatesFor({ fullName: 'Inés', email: 'new@example.com' })).toHaveLength(1);
});

test('the form shows a new phone number that is not confirmed yet', () => {
  const waiting = { ...user, phoneNumberToChange: '+34611111111' } as StudioUser;
  expect(personalInfoFromUser(waiting).phoneNumber).toBe('+34611111111');
});

// An explicit `hasPassword` decides in both directions. Without it the sign-in method does:
// 'google' means no password, a blank one means there is one.
test.each([
  [{ authMethod: '' }, true],
  [{ authMethod: 'VarNelo' }, true],
  [{ authMethod: 'google' }, false],
  [{ authMethod: 'google', hasPassword: true }, true],
  [{ authMethod: 'varnelo', hasPassword: false }, false],
])('an account with %j has a password of its own: %s', (fields, expected) => {
  expect(hasOwnPassword({ ...user, ...fields } as StudioUser)).toBe(expected);
});
