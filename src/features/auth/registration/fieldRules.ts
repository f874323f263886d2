/*
 * Checks the values of the registration fields and returns a FieldCheck, whose message can be
 * shown as it stands. The validators list their rules in order and let firstBroken pick the first
 * that fails, so a specific message must stand before a more general one. Surrounding spaces are
 * ignored in names and emails, but count in a password. The birthday and phone checks build on the
 * date and number helpers of the neighbouring modules.
 */
import { isCalendarDate, MINIMUM_AGE, maximumBirthdayIso } from './birthday';
import { isValidPhoneNumber, normalizePhone } from './phoneNumber';

/** `message` is empty if the field is valid. */
export type FieldCheck = { invalid: boolean; message: string };

const FULL_NAME_MIN_LENGTH = 2;
const NICKNAME_MIN_LENGTH = 3;
const NAME_MAX_LENGTH = 50;

export const REGISTRATION_CATEGORIES = [
  'Art & Design',
  'Content Creator',
  'DIY & Crafts',
  'Fashion & Lifestyle',
  'Food Blogger',
  'Gamer',
  'Health & Beauty',
  'Influencer',
  'Musician & Band',
  'News Reporter',
  'Other',
  'Personal Blogger',
  'Podcast Host',
  'Product & Service',
  'Shopping & Retail',
  'Social Advocacy',
  'Social Media Agency',
  'Sport Trainer',
  'Store Owner',
  'Technology & Gadgets',
  'Travel Blogger',
] as const;

/**
 * A function puts off its work until the earlier rules have passed; a plain boolean is computed
 * even if an earlier rule is broken.
 */
type Rule = [isBroken: boolean | (() => boolean), message: string];

/** Reports the first broken rule. A rule may rely on the ones before it. */
const firstBroken = (...rules: Rule[]): FieldCheck => {
  const broken = rules.find(([isBroken]) => (typeof isBroken === 'function' ? isBroken() : isBroken));
  return { invalid: broken !== undefined, message: broken?.[1] ?? '' };
};

/**
 * Empty text also breaks the minimum, so the rule for required text has to come first. Lengths
 * count UTF-16 units, so a character outside the basic plane counts as two.
 */
const lengthRules = (label: string, text: string, shortest: number, longest: number): Rule[] => [
  [text === '', `${label} is required`],
  [text.length < shortest, `${label} must be at least ${shortest} characters`],
  [text.length > longest, `${label} must be at most ${longest} characters`],
];

export const validateFullNameField = (value: string): FieldCheck => {
  const name = value.trim();
  return firstBroken(...lengthRules('Full Name', name, FULL_NAME_MIN_LENGTH, NAME_MAX_LENGTH), [
    // Besides letters, names in some scripts contain joiners, middle dots and Hebrew punctuation.
    /[^\u200c-\u200d\p{L}\p{M}'’ ·・׳״־.-]/u.test(name),
    'Full Name is invalid',
  ]);
};

export const validateNicknameField = (value: string): FieldCheck => {
  // The name inés passes the rule for a lowercase letter because of its i, and fails only at the
  // last rule because of its é.
  const nickname = value.trim();
  return firstBroken(
    ...lengthRules('Username', nickname, NICKNAME_MIN_LENGTH, NAME_MAX_LENGTH),
    [/\s/.test(nickname), 'Username cannot contain spaces'],
    [/^[._]/.test(nickname), 'Username cannot start with . or _'],
    [/[A-Z]/.test(nickname), 'Username cannot contain uppercase letters'],
    [!/[a-z]/.test(nickname), 'Username must contain a lowercase letter'],
    [/[^a-z0-9_.]/.test(nickname), 'Username is invalid'],
  );
};

/** All rules at once, so that nobody is refused a second time for another one. */
export const PASSWORD_RULES = '8–16 characters: a–z, A–Z, 0–9 and one of !@#$%^&*()_+.,;:-';

export const validatePasswordField = (password: string): FieldCheck => {
  const isLongEnough = password.length >= 8 && password.length <= 16;
  // One character of each kind is enough, and other characters are not refused: spaces and ä may
  // stand beside them.
  const isMixed = [/[a-z]/, /[A-Z]/, /[0-9]/, /[!@#$%^&*()_+.,;:-]/].every((needed) => needed.test(password));
  return firstBroken([password === '', 'Password is required'], [!isLongEnough || !isMixed, PASSWORD_RULES]);
};

export const validateEmailField = (value: string): FieldCheck => {
  const email = value.trim();
  return firstBroken(
    [email === '', 'Email is required'],
    [!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email), 'Email is invalid'],
  );
};

export const validateCategoryField = (category: string): FieldCheck =>
  firstBroken(
    [category === '', 'Category is required'],
    [!(REGISTRATION_CATEGORIES as readonly string[]).includes(category), 'Invalid role selection'],
  );

/** Checks the international number, not just the text in the field. */
export const validatePhoneField = (international: string): FieldCheck => {
  const number = normalizePhone(international);
  // The pattern wants 7 to 15 digits after the plus sign, so +34612 with its five fails before the
  // numbering plans are asked.
  return firstBroken(
    [number === '' || number === '+', 'Phone Number is required'],
    [() => !/^\+[1-9]\d{6,14}$/.test(number) || !isValidPhoneNumber(number), 'Phone Number is invalid'],
  );
};

/**
 * Dates in yyyy-mm-dd sort as text in calendar order, so they can be compared without parsing.
 */
export const validateBirthdayField = (birthday: string, now = new Date()): FieldCheck =>
  firstBroken(
    [birthday === '', 'Birthday is required'],
    [!isCalendarDate(birthday), 'Birthday is invalid'],
    [birthday > maximumBirthdayIso(now), `You must be at least ${MINIMUM_AGE} years old`],
  );
