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

test('only what was changed is sent, in the form in which the service keeps it', () => {
  const changed = changedInfo(saved, { ...saved, birthday: '1990-12-01', nickname: 'ines.live' });
  expect(updatesFor(changed)).toEqual([{ nickname: 'ines.live', birthday: '01/12/1990' }]);
  expect(changedInfo(saved, saved)).toEqual({});
});

test('a new phone number goes first, then the new e-mail address, each with a code of its own', () => {
  const draft = { ...saved, fullName: 'Inés', email: 'new@example.com', phoneNumber: '+34611111111' };
  expect(updatesFor(changedInfo(saved, draft))).toEqual([
    { fullName: 'Inés', phoneNumber: '+34611111111' },
    { email: 'new@example.com' },
  ]);
  expect(updatesFor({ fullName: 'Inés', email: 'new@example.com' })).toHaveLength(1);
});

test('a phone number that waits for its code is the one that the form shows', () => {
  const waiting = { ...user, phoneNumberToChange: '+34611111111' } as StudioUser;
  expect(personalInfoFromUser(waiting).phoneNumber).toBe('+34611111111');
});

test.each([
  [{ authMethod: '' }, true],
  [{ authMethod: 'VarNelo' }, true],
  [{ authMethod: 'google' }, false],
  [{ authMethod: 'google', hasPassword: true }, true],
  [{ authMethod: 'varnelo', hasPassword: false }, false],
])('an account with %j has a password of its own: %s', (fields, expected) => {
  expect(hasOwnPassword({ ...user, ...fields } as StudioUser)).toBe(expected);
});
