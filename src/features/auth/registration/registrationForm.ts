/*
 * Decides whether the two registration steps may be submitted, and turns the filled form into the
 * data for the service. The step functions take checks and availability answers that were worked
 * out beforehand, put them in order and return only the first problem; undefined means that the
 * step may go on. commonDetails trims and converts the shared fields, and the sign-up payload adds
 * the password and the consent to them.
 */
import type { Registration } from '../../../../bridge/account/auth';
import { birthdayIsoToBackend } from './birthday';
import type { FieldCheck } from './fieldRules';
import { composeInternationalPhone, countryForPhoneNumber } from './phoneNumber';
import type { FieldAvailability } from './useFieldAvailability';

export type RegistrationForm = {
  fullName: string;
  nickname: string;
  email: string;
  password: string;
  /** yyyy-mm-dd */
  birthday: string;
  category: string;
  countryIso: string;
  /** The number as typed, without its country. */
  phone: string;
  legalConsentAccepted: boolean;
};
export type RegistrationField = keyof RegistrationForm;

/** Why a step cannot be submitted, and the field to correct. */
export type Problem = { field?: RegistrationField; message: string };

export const TAKEN = {
  nickname: 'Username is already in use',
  email: 'Email is already in use',
  phone: 'Phone Number is already in use',
};

const broken = (field: RegistrationField, { invalid, message }: FieldCheck): Problem | false =>
  invalid && { field, message };
/**
 * An unknown answer is null and passes, so a failed lookup does not hold anyone up.
 */
const taken = (field: keyof typeof TAKEN, { available }: FieldAvailability): Problem | false =>
  available === false && { field, message: TAKEN[field] };
/**
 * The order of the arguments is the order in which problems are shown.
 */
const first = (...problems: (Problem | false)[]): Problem | undefined => problems.find((problem) => problem !== false);

type FirstStep = {
  fullNameCheck: FieldCheck;
  nicknameCheck: FieldCheck;
  emailCheck: FieldCheck;
  /** Undefined if the form asks for no password. */
  passwordCheck?: FieldCheck;
  nicknameAvailability: FieldAvailability;
  emailAvailability: FieldAvailability;
};

/**
 * A pending lookup comes last and names no field, so problems that can be corrected now are shown
 * before it.
 */
export const firstStepError = (step: FirstStep): Problem | undefined =>
  first(
    broken('fullName', step.fullNameCheck),
    broken('nickname', step.nicknameCheck),
    taken('nickname', step.nicknameAvailability),
    broken('email', step.emailCheck),
    taken('email', step.emailAvailability),
    step.passwordCheck !== undefined && broken('password', step.passwordCheck),
    (step.nicknameAvailability.checking || step.emailAvailability.checking) && {
      message: 'Checking that your email and username are available…',
    },
  );

type SecondStep = {
  birthdayCheck: FieldCheck;
  /** Undefined if the account already has a number. */
  phone?: { check: FieldCheck; availability: FieldAvailability };
  categoryCheck: FieldCheck;
  legalConsentAccepted: boolean;
};

/**
 * A number that is still being looked up holds back the problems with category and consent until
 * the lookup is over. Without a phone, all three of its entries drop out.
 */
export const secondStepError = ({ phone, ...step }: SecondStep): Problem | undefined =>
  first(
    broken('birthday', step.birthdayCheck),
    phone !== undefined && broken('phone', phone.check),
    phone !== undefined && taken('phone', phone.availability),
    phone?.availability.checking === true && { message: 'Checking that your phone number is available…' },
    broken('category', step.categoryCheck),
    !step.legalConsentAccepted && { message: 'Please agree to the Terms and Privacy Policy.' },
  );

/** The fields that sign-up and profile share. The location is the country of the number, not the selected one. */
export const commonDetails = (form: RegistrationForm) => {
  // With Spain selected, +1 202 555 0143 stays a number of the United States, and the location
  // becomes the name of that country.
  const phoneNumber = composeInternationalPhone(form.countryIso, form.phone);
  return {
    nickname: form.nickname.trim(),
    fullName: form.fullName.trim(),
    category: form.category.trim(),
    location: countryForPhoneNumber(phoneNumber, form.countryIso).name,
    email: form.email.trim().toLowerCase(),
    phoneNumber,
    birthday: birthdayIsoToBackend(form.birthday),
  };
};

export const buildManualRegistrationPayload = (form: RegistrationForm): Registration => ({
  ...commonDetails(form),
  password: form.password,
  legalConsentAccepted: form.legalConsentAccepted,
});
