/*
 * Holds the typed values and the current step of a two-step registration, and derives the rest
 * from them on each render: cleaned values, field checks, availability queries and messages.
 * Editing a field clears the problem reported for it, while submit judges the step on display and
 * stores what it finds in `problem`. The phone lives in its own state hook and is merged into
 * `form`, so a screen reads and sends one object.
 */
import { useState } from 'react';
import {
  validateBirthdayField,
  validateCategoryField,
  validateEmailField,
  validateFullNameField,
  validateNicknameField,
  validatePasswordField,
  validatePhoneField,
} from './fieldRules';
import { composeInternationalPhone, normalizePhone } from './phoneNumber';
import {
  firstStepError,
  type Problem,
  type RegistrationField,
  type RegistrationForm,
  secondStepError,
  TAKEN,
} from './registrationForm';
import { useFieldAvailability } from './useFieldAvailability';
import { usePhoneRegistrationState } from './usePhoneRegistration';

export type RegistrationTexts = Pick<RegistrationForm, 'fullName' | 'nickname' | 'email' | 'birthday' | 'category'>;

/** The account's present details. Their availability is never checked, because they are its own. */
export type StoredAccount = RegistrationTexts & { location: string; phoneNumber: string };
/**
 * The empty phone number matters here: it makes the hook ask for a phone, and the other empty
 * texts start the form blank.
 */
export const NOTHING_STORED: StoredAccount = {
  fullName: '',
  nickname: '',
  email: '',
  birthday: '',
  category: '',
  location: '',
  phoneNumber: '',
};

type Options = { stored: StoredAccount; hasPassword: boolean };

/** The two steps of the registration, with their rules and the availability checks. */
export const useRegistrationForm = ({ stored, hasPassword }: Options) => {
  // `stored` is read on the first render only. A later change of it does not overwrite what the
  // operator has typed.
  const [texts, setTexts] = useState(() => ({
    fullName: stored.fullName,
    nickname: stored.nickname,
    email: stored.email,
    birthday: stored.birthday,
    category: stored.category,
    password: '',
  }));
  const [legalConsentAccepted, setConsent] = useState(false);
  const [step, setStep] = useState<1 | 2>(1);
  const [problem, setProblem] = useState<Problem>();
  const phoneState = usePhoneRegistrationState(stored.location, stored.phoneNumber);
  // An account with a stored number is not asked for one. The phone check is then left out of the
  // second step, so the phone state cannot hold up submit.
  const asksPhone = stored.phoneNumber === '';

  const { countryIso, phone } = phoneState;
  const form: RegistrationForm = { ...texts, countryIso, phone, legalConsentAccepted };
  const nickname = texts.nickname.trim();
  const email = texts.email.trim().toLowerCase();
  const phoneNumber = composeInternationalPhone(countryIso, phone);

  const checks = {
    fullName: validateFullNameField(texts.fullName),
    nickname: validateNicknameField(texts.nickname),
    email: validateEmailField(texts.email),
    password: validatePasswordField(texts.password),
    birthday: validateBirthdayField(texts.birthday),
    category: validateCategoryField(texts.category),
    phone: validatePhoneField(phoneNumber),
  };
  // The three hooks run on every render, as React requires, so a condition goes in as the last
  // argument instead of standing around the call. It is true only for a value that passes its own
  // check and differs from the stored one. The phone must also have typed text, because
  // `phoneNumber` is composed from the country as well.
  const availability = {
    nickname: useFieldAvailability(
      'nickname',
      nickname,
      !checks.nickname.invalid && nickname !== stored.nickname.trim(),
    ),
    email: useFieldAvailability('email', email, !checks.email.invalid && email !== stored.email),
    phone: useFieldAvailability(
      'phoneNumber',
      phoneNumber,
      phone !== '' && !checks.phone.invalid && phoneNumber !== normalizePhone(stored.phoneNumber),
    ),
  };

  // Only an explicit false counts as taken. An availability that is still undefined gives an empty
  // text and so no complaint.
  const taken: Partial<Record<RegistrationField, string>> = {
    nickname: availability.nickname.available === false ? TAKEN.nickname : '',
    email: availability.email.available === false ? TAKEN.email : '',
    phone: availability.phone.available === false ? TAKEN.phone : '',
  };

  /** An empty field shows an error only after the operator has tried to submit the step. */
  const errorOf = (field: keyof typeof checks): string => {
    // The field's own rule comes before "taken", and both come before the problem found by submit.
    // With an empty nickname the complaint is '', so a message appears only if `problem.field` is
    // 'nickname'.
    const complaint = form[field] === '' ? '' : checks[field].message || taken[field];
    return complaint || (problem?.field === field ? problem.message : '');
  };

  /** An edited field has to be judged again. */
  const forgetProblemOf = (field: RegistrationField) =>
    setProblem((current) => (current?.field === field ? undefined : current));

  return {
    form,
    step,
    phoneState: {
      ...phoneState,
      // This has to stand after the spread, or the plain setter of the phone state would win and
      // an old phone problem would stay on display while the operator types.
      setPhone: (text: string) => {
        forgetProblemOf('phone');
        phoneState.setPhone(text);
      },
    },
    asksPhone,
    /** A message about the whole form, not about one field. */
    message: problem && !problem.field ? problem.message : '',
    problem,
    errorOf,
    isCheckingFirstStep: availability.nickname.checking || availability.email.checking,
    isCheckingSecondStep: asksPhone && availability.phone.checking,
    // `edit('email')` gives the change handler of one field. The update works on the latest texts,
    // so two fields that change before the next render both keep their new value.
    edit: (field: keyof typeof texts) => (text: string) => {
      forgetProblemOf(field);
      setTexts((current) => ({ ...current, [field]: text }));
    },
    // Unlike an edit, this clears the problem whichever field it names.
    setConsent: (accepted: boolean) => {
      setProblem(undefined);
      setConsent(accepted);
    },
    // The typed texts stay. The problem goes, because it may name a field of the step that is
    // being left.
    goBack: () => {
      setProblem(undefined);
      setStep(1);
    },
    // A problem without a `field` is shown through `message`. An empty text clears the problem.
    report: (message: string) => setProblem(message ? { message } : undefined),
    /** Goes to the next step. Returns true once both are valid and the account can be sent. */
    submit: (): boolean => {
      // Fields that this form does not ask for are passed as undefined: the password without
      // `hasPassword`, the phone without `asksPhone`.
      const found =
        step === 1
          ? firstStepError({
              fullNameCheck: checks.fullName,
              nicknameCheck: checks.nickname,
              emailCheck: checks.email,
              passwordCheck: hasPassword ? checks.password : undefined,
              nicknameAvailability: availability.nickname,
              emailAvailability: availability.email,
            })
          : secondStepError({
              birthdayCheck: checks.birthday,
              phone: asksPhone ? { check: checks.phone, availability: availability.phone } : undefined,
              categoryCheck: checks.category,
              legalConsentAccepted,
            });
      // An undefined result also clears the problem of an earlier attempt.
      setProblem(found);
      if (found) return false;
      // A valid first step returns false as well, so the caller sends nothing yet. The second step
      // can be reached only through that branch, after the first has been judged.
      if (step === 2) return true;
      setStep(2);
      return false;
    },
  };
};
/**
 * Taken from the hook itself, so components that receive the state follow any change in what it
 * returns.
 */
export type RegistrationFormState = ReturnType<typeof useRegistrationForm>;
