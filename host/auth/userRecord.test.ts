/*
 * Checks how the channel for a verification code is chosen, how a user record is filled from a
 * token's fields, and that the description of an answer contains no values.
 */
import { expect, test } from 'vitest';
import { tokenFor } from '../testing/userServer.fixture';
import { describeAuthResponseShape, normalizeUserForDesktop, verificationChannelFromAccessToken } from './userRecord';

// A phone number to change outranks the chosen channel, but one of spaces only does not count. The
// channel is compared without outer spaces and case, and `sms` applies when there is no user.
test.each([
  { user: { phoneNumberToChange: '+97250', verificationChannel: 'email' }, channel: 'sms' },
  { user: { phoneNumberToChange: '  ', verificationChannel: ' Email ' }, channel: 'email' },
  { user: undefined, channel: 'sms' },
])('a code for $user is sent by $channel', ({ user, channel }) => {
  expect(verificationChannelFromAccessToken(tokenFor({ user }))).toBe(channel);
});

test('a user record keeps the fields of the service, and always has the required ones', () => {
  // Each of `sub`, `nickname` and `avatar` is a fallback here: they fill `id`, `name` and
  // `pictureURL` because the preferred fields are absent.
  const user = normalizeUserForDesktop({ sub: 'u1', nickname: 'ines', avatar: 'a.png', category: 'music' });
  expect(user).toMatchObject({ id: 'u1', _id: 'u1', name: 'ines', email: '', pictureURL: 'a.png', category: 'music' });
  expect(user.watermarkURL).toMatch(/varnelo-v2\.png$/);
});

test('the description of an answer contains keys, but never a value', () => {
  const shape = describeAuthResponseShape({ data: { tokens: { accessToken: 'secret' } }, message: 'hello Ines' });
  expect(shape).toMatchObject({
    topLevelKeys: ['data', 'message'],
    dataKeys: ['tokens'],
    hasAccessTokenPath: true,
    hasRefreshTokenPath: false,
    hasMessage: true,
  });
  // The search covers the whole description as text, so a value at any depth would be found.
  expect(JSON.stringify(shape)).not.toMatch(/secret|Ines/);
});
