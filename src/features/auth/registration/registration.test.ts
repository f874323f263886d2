/*
 * Checks the logic of registration without drawing a form: field rules, phone numbers, countries,
 * the place of the picker, the verification code, step errors and the profile of a social account.
 * Tables pair an input with its exact result. Some phone and profile cases feed the result of one
 * function into the next, so a failure there may come from either. The birthdays in the rule table
 * are judged by a fixed day instead of the clock.
 */
import { describe, expect, test } from 'vitest';
import { pickerPlace } from '../form/pickerPlace';
import { normalizeVarNeloUser } from '../session/studioSession';
import { ines, tokenOf } from '../session/tokenFixture';
import { fillCode, placeAfterKey, typeDigit } from '../session/verificationCode';
import { maximumBirthdayIso } from './birthday';
import { COUNTRY_DIAL_CODES, countryByIso, filterDialCountries, isoToFlag } from './dialCountries';
import * as rules from './fieldRules';
import * as phone from './phoneNumber';
import { buildProfileFormData, readAccount } from './profile';
import { firstStepError } from './registrationForm';

describe('the message of a field', () => {
  // A leap day close to midnight in UTC: thirteen years earlier there is no 29 February, so the
  // limit rolls over to 1 March 2011.
  const today = new Date('2024-02-29T23:30:00Z');
  const birthday = (value: string) => rules.validateBirthdayField(value, today);

  // The first password has 17 characters, one too many. The second has no listed sign, since the
  // question mark is not among them. The third shows that spaces and ä are allowed.
  test.each([
    [rules.validateFullNameField, '  A  ', 'Full Name must be at least 2 characters'],
    [rules.validateFullNameField, 'Anne-Marie O’Neil', ''],
    [rules.validateFullNameField, 'Studio 54', 'Full Name is invalid'],
    [rules.validateNicknameField, '', 'Username is required'],
    [rules.validateNicknameField, 'a b c', 'Username cannot contain spaces'],
    [rules.validateNicknameField, '_abc', 'Username cannot start with . or _'],
    [rules.validateNicknameField, 'abC', 'Username cannot contain uppercase letters'],
    [rules.validateNicknameField, '12345', 'Username must contain a lowercase letter'],
    [rules.validateNicknameField, 'inés', 'Username is invalid'],
    [rules.validateNicknameField, 'ines_9.live', ''],
    [rules.validatePasswordField, 'Abcdefghijklm-789', rules.PASSWORD_RULES],
    [rules.validatePasswordField, 'Harbour9?', rules.PASSWORD_RULES],
    [rules.validatePasswordField, ' Härbour 9-', ''],
    [rules.validateEmailField, ' a@b.example ', ''],
    [rules.validateEmailField, 'a@@b.example', 'Email is invalid'],
    [rules.validateEmailField, 'a@b', 'Email is invalid'],
    [rules.validateCategoryField, 'gamer', 'Invalid role selection'],
    [rules.validatePhoneField, '+', 'Phone Number is required'],
    [rules.validatePhoneField, '+34 612 34 56 78', ''],
    [rules.validatePhoneField, '+34612', 'Phone Number is invalid'],
    [rules.validatePhoneField, '+0612345678', 'Phone Number is invalid'],
    [rules.validatePhoneField, '612345678', 'Phone Number is invalid'],
    [birthday, '2023-02-29', 'Birthday is invalid'],
    [birthday, '2011-03-01', ''],
    [birthday, '2011-03-02', 'You must be at least 13 years old'],
  ])('%o of "%s": "%s"', (rule, value, message) => {
    expect(rule(value)).toEqual({ invalid: message !== '', message });
  });

  test.each(['王伟', 'علی‌رضا', 'דוד בן־גוריון', 'צ׳ארלי כהן', 'ジョン・スミス', 'Núria Gal·la', 'J. Smith'])(
    '%s is a name',
    (name) => {
      expect(rules.validateFullNameField(name).message).toBe('');
    },
  );

  test('the age is counted by the date in UTC, also from 29 February', () => {
    // In UTC this moment is already 04:59 on 1 July, so the limit falls in July although the local
    // date is still in June.
    expect(maximumBirthdayIso(new Date('2024-06-30T23:59:00-05:00'))).toBe('2011-07-01');
    expect(maximumBirthdayIso(today)).toBe('2011-03-01');
  });
});

describe('a phone number', () => {
  // The leading 0 of the British number is dropped. A typed +1 overrides the selected Spain, and
  // the digits after it tell the United States from the Bahamas. Text without digits gives an
  // empty number, which leaves the selected country.
  test.each([
    { typed: '(0)7400 123-456', iso: 'GB', number: '+447400123456', country: 'GB' },
    { typed: '+1 202 555 0143', iso: 'ES', number: '+12025550143', country: 'US' },
    { typed: '+1 242 365 1234', iso: 'ES', number: '+12423651234', country: 'BS' },
    // These numbers are in no numbering plan. The selected country counts, then the first one with the dial code.
    { typed: '+1 999 999 9999', iso: 'CA', number: '+19999999999', country: 'CA' },
    { typed: '+1 999 999 9999', iso: 'ES', number: '+19999999999', country: 'AS' },
    { typed: 'call me', iso: 'ES', number: '', country: 'ES' },
  ])('"$typed" typed in $iso is $number in $country', ({ typed, iso, number, country }) => {
    const composed = phone.composeInternationalPhone(iso, typed);
    expect(composed).toBe(number);
    expect(phone.countryForPhoneNumber(composed, iso).iso).toBe(country);
  });

  test('is shown in its national form, and can be read back', () => {
    // The national form puts the leading 0 back, and composing must take it off again to reach the
    // stored number.
    const shown = phone.phoneInputFromStoredNumber('+44 7400-123456', 'GB');
    expect(shown).toBe('07400 123456');
    expect(phone.composeInternationalPhone('GB', shown)).toBe('+447400123456');
    expect(phone.formatPhoneAsTyped('GB', '07400 123456x')).toBe('07400 123456');
  });

  // A location is matched by code or by name, whatever its case; an empty one leaves the region of
  // the language, here GB.
  test.each([
    ['israel', 'en-GB', 'IL'],
    ['es', 'en-GB', 'ES'],
    ['', 'en-GB', 'GB'],
    ['Atlantis', 'zh-Hant-TW', 'IL'],
  ])('with the location "%s" and the language %s begins in %s', (location, language, iso) => {
    expect(phone.countryFromLocation(location, language)).toBe(iso);
  });
});

test('countries are found by name, letters and dial code', () => {
  const found = (query: string) => filterDialCountries(query).map(({ iso }) => iso);
  expect(COUNTRY_DIAL_CODES).toHaveLength(245);
  expect(found(' ')).toHaveLength(245);
  expect(found('+44')).toEqual(['GG', 'IM', 'JE', 'GB']);
  expect(found('us')).toEqual(expect.arrayContaining(['US', 'AU', 'CY']));
  // An unknown code gives this fallback country instead of undefined, and callers rely on that
  // when they read iso or dial directly.
  expect(countryByIso('xx')).toEqual({ iso: 'IL', name: 'Israel', dial: '+972' });
  expect([isoToFlag('es'), isoToFlag('ESP')]).toEqual(['🇪🇸', '🏳️']);
});

test('the list of countries always fits into the window', () => {
  const view = { width: 1024, height: 728 };
  // Below the button remain 728 − 140 − 16 = 572 pixels, enough for the full 380. The left edge
  // moves from 900 to 1024 − 340 − 16 = 668.
  expect(pickerPlace({ left: 900, top: 100, bottom: 140 }, view)).toMatchObject({
    left: 668,
    top: 146,
    maxHeight: 380,
  });
  // Neither side has room for the full height: 299 pixels above, 357 below. The larger side wins,
  // less the gap of 6.
  expect(pickerPlace({ left: 640, top: 315, bottom: 355 }, view)).toMatchObject({ top: 361, maxHeight: 351 });
  // Only 72 pixels remain below, so the list opens upwards, and bottom is 728 − 600 + 6 = 134.
  expect(pickerPlace({ left: 640, top: 600, bottom: 640 }, view)).toMatchObject({ bottom: 134, maxHeight: 380 });
});

test('a code may be pasted, filled in or typed', () => {
  expect(fillCode('Code: 12 34 56')).toEqual({ digits: ['1', '2', '3', '4'], focus: 3 });
  expect(fillCode('123')).toEqual({ digits: ['1', '2', '3', ''], focus: 3 });
  expect(typeDigit(['1', '', '', ''], 1, 'x')).toEqual({ digits: ['1', '', '', ''], focus: 1 });
  expect(typeDigit(['1', '2', '3', ''], 3, '4')).toEqual({ digits: ['1', '2', '3', '4'], focus: 3 });
  // Backspace moves back only from an empty place; in a filled one the focus stays.
  expect(placeAfterKey(['1', '', '', ''], 1, 'Backspace')).toBe(0);
  expect(placeAfterKey(['1', '2', '', ''], 1, 'Backspace')).toBe(1);
});

test('the first step reports one problem at a time', () => {
  const fine = { invalid: false, message: '' };
  const step = { fullNameCheck: fine, nicknameCheck: fine, emailCheck: fine };
  const taken = { checking: false, available: false };
  const asked = { checking: true, available: null };
  const error = firstStepError({ ...step, nicknameAvailability: taken, emailAvailability: taken });
  expect(error).toEqual({ field: 'nickname', message: 'Username is already in use' });
  // An answer of null does not count as taken, so the pending lookup is all there is to report.
  const waiting = firstStepError({ ...step, nicknameAvailability: asked, emailAvailability: asked });
  expect(waiting?.message).toBe('Checking that your email and username are available…');
});

// The first row has no birthday, and a missing field is not locked. Studio 54 fails as a full name
// because of its digits.
test.each([
  [{}, ['email', 'fullName']],
  [{ email: '' }, ['fullName']],
  [{ fullName: 'Studio 54', birthday: '01/02/1990' }, ['email', 'birthday']],
])('in a social account with %j, only valid fields are read-only', (given, locked) => {
  const user = { _id: '7', authMethod: 'facebook', fullName: 'Inés', email: 'ines@pier9.example', ...given };
  expect(readAccount({ token: tokenOf(user), user: normalizeVarNeloUser(user) }).locked).toEqual(locked);
});

test('a social account keeps the details of its provider, and sends the others', () => {
  const user = {
    _id: '7',
    authMethod: 'google',
    fullName: 'Inés',
    email: 'Ines@Pier9.example',
    phoneNumber: ines.phoneNumber,
  };
  const account = readAccount({ token: tokenOf(user), user: normalizeVarNeloUser(user) });
  expect(account.locked).toEqual(['email', 'fullName']);
  // The stored email is already in lower case here. The typed number has no prefix and gets +34
  // from the selected country.
  const form = { ...account.stored, password: '', countryIso: 'ES', phone: '612 34 56 78', legalConsentAccepted: true };
  expect(buildProfileFormData({ ...form, nickname: ' ines ', birthday: '1990-05-04' }, account)).toEqual({
    nickname: 'ines',
    displayName: 'Inés',
    fullName: 'Inés',
    legalName: 'Inés',
    category: '',
    location: 'Spain',
    email: 'ines@pier9.example',
    phoneNumber: '+34612345678',
    birthday: '04/05/1990',
    authMethod: 'google',
    expoPushToken: '',
  });
});
