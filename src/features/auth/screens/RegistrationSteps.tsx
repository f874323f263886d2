/*
 * Draws both steps of the registration from the state it is given, and is shared by sign-up and
 * profile completion. Both fieldsets stay mounted and one is hidden, so moving between the steps
 * only changes which one shows and where the focus goes. Submitting is held back while saving or
 * while the current step's availability is being checked; after that the parent's `onSubmit`
 * decides what happens. Values, rules and messages all come from `state`.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { Button, Select, TextField } from '../../../ui';
import { FormActions } from '../form/FormActions';
import { LegalConsent } from '../form/LegalConsent';
import { PhoneRegistrationField } from '../form/PhoneRegistrationField';
import { maximumBirthdayIso } from '../registration/birthday';
import { PASSWORD_RULES, REGISTRATION_CATEGORIES } from '../registration/fieldRules';
import type { RegistrationField } from '../registration/registrationForm';
import type { RegistrationFormState } from '../registration/useRegistrationForm';
import { EntryForm, EntryTitle } from './SignInFrame';

/**
 * The empty value comes first and gets the prompt as its label, because '' is falsy. Every other
 * category is its own label.
 */
const CATEGORIES = ['', ...REGISTRATION_CATEGORIES].map((value) => ({
  value,
  label: value || 'Select your category',
}));

type RegistrationStepsProps = {
  state: RegistrationFormState;
  title: string;
  /** One for each step. */
  introductions: [string, string];
  /**
   * Has to match the `hasPassword` given to `useRegistrationForm`. If only the hook had it, the
   * first step would judge a password that has no field here.
   */
  hasPassword?: boolean;
  /** Read-only fields. */
  locked?: readonly RegistrationField[];
  isSaving: boolean;
  submitLabel: string;
  savingLabel: string;
  onSubmit: () => void;
  children: ReactNode;
};

/** Focuses the first field of a step, or the field with the problem. */
const useFocusInStep = ({ step, problem }: RegistrationFormState) => {
  // Holds one element for each step, at index `step - 1`. A ref is enough, because the elements
  // are read only in effects.
  const steps = useRef<(HTMLFieldSetElement | null)[]>([]);
  useEffect(() => {
    // The search stays inside the current step, since the hidden one is in the document too.
    // Locked fields are skipped: with a locked full name, the focus goes to the username. If no
    // input is left, nothing happens.
    steps.current[step - 1]?.querySelector<HTMLElement>('input:not([readonly])')?.focus();
  }, [step]);
  useEffect(() => {
    // The field is found by its `name`, so each input must carry the name of its registration
    // field. This effect runs after the one above, so when the step and the problem change
    // together, the field with the problem gets the focus last.
    if (problem?.field) steps.current[step - 1]?.querySelector<HTMLElement>(`[name="${problem.field}"]`)?.focus();
  }, [step, problem]);
  return steps;
};

export const RegistrationSteps = ({
  state,
  title,
  introductions,
  hasPassword = false,
  locked = [],
  isSaving,
  submitLabel,
  savingLabel,
  onSubmit,
  children,
}: RegistrationStepsProps) => {
  const { form, step, edit, errorOf } = state;
  const steps = useFocusInStep(state);
  // Each step waits only for its own queries, so a phone check does not hold up the first step.
  const isChecking = step === 1 ? state.isCheckingFirstStep : state.isCheckingSecondStep;
  const label = step === 1 ? 'Continue' : submitLabel;
  // Builds the props that the text fields share. The name must equal the field, because the focus
  // search relies on it. A locked field still shows its value but cannot be edited, and `as const`
  // keeps the size a literal type.
  const text = (field: 'fullName' | 'nickname' | 'email' | 'password' | 'birthday') => ({
    name: field,
    value: form[field],
    onChange: edit(field),
    error: errorOf(field),
    size: 'l' as const,
    readOnly: locked.includes(field),
    isQuiet: locked.includes(field),
  });

  return (
    <EntryForm
      onSubmit={() => {
        // The button is not the only way to submit, since Enter in a field does it too, so the
        // busy states are checked here as well.
        if (!isSaving && !isChecking) onSubmit();
      }}
    >
      <EntryTitle step={`Step ${step} of 2`} title={title}>
        {introductions[step - 1]}
      </EntryTitle>

      <fieldset
        className="steps"
        hidden={step !== 1}
        ref={(element) => {
          // React calls this with the element on mounting and with null on unmounting, which is
          // why the list allows null.
          steps.current[0] = element;
        }}
      >
        <TextField label="Full name" placeholder="Your first and last name" autoComplete="name" {...text('fullName')} />
        <TextField label="Username" placeholder="Your unique username" autoComplete="nickname" {...text('nickname')} />
        <TextField
          label="Email"
          type="email"
          placeholder="you@example.com"
          // A password manager saves the field before the password as the sign-in name.
          autoComplete="email"
          {...text('email')}
        />
        {hasPassword && (
          <TextField
            label="Password"
            type="password"
            hint={PASSWORD_RULES}
            autoComplete="new-password"
            {...text('password')}
          />
        )}
      </fieldset>

      <fieldset
        className="steps"
        hidden={step !== 2}
        ref={(element) => {
          // Index 1 belongs to step 2, matching the `step - 1` used for the focus.
          steps.current[1] = element;
        }}
      >
        <TextField
          label="Date of birth"
          type="date"
          max={maximumBirthdayIso()}
          autoComplete="bday"
          {...text('birthday')}
        />
        {state.asksPhone && <PhoneRegistrationField state={state.phoneState} error={errorOf('phone')} />}
        <Select
          label="Category"
          name="category"
          options={CATEGORIES}
          value={form.category}
          error={errorOf('category')}
          onChange={edit('category')}
        />
        <LegalConsent accepted={form.legalConsentAccepted} setAccepted={state.setConsent} />
      </fieldset>

      <FormActions error={state.message}>
        {step === 2 && (
          <Button size="l" onClick={state.goBack}>
            Previous
          </Button>
        )}
        <Button type="submit" kind="main" size="l" isWide isBusy={isSaving || isChecking}>
          {isSaving && savingLabel}
          {!isSaving && (isChecking ? 'Checking…' : label)}
        </Button>
      </FormActions>
      <p className="new">{children}</p>
    </EntryForm>
  );
};
