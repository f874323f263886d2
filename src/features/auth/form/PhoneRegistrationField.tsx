import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { countryByIso, isoToFlag } from '../registration/dialCountries';
import type { PhoneRegistrationState } from '../registration/usePhoneRegistration';
import { CountryPickerPopup } from './CountryPickerPopup';
import { FieldFeedback } from './TextField';

type PhoneRegistrationFieldProps = PhoneRegistrationState & {
  /** Begins the names of its parts. */
  className: string;
  error: string;
};

export const PhoneRegistrationField = ({
  className,
  countryIso,
  setCountryIso,
  phone,
  setPhone,
  detecting,
  error,
}: PhoneRegistrationFieldProps) => {
  const [isPicking, setPicking] = useState(false);
  const prefix = useRef<HTMLButtonElement>(null);
  const { name, dial } = countryByIso(countryIso);
  const id = `${className}-phone`;

  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        Phone number
      </label>
      <div className="phone">
        <button
          ref={prefix}
          type="button"
          className="phone__prefix"
          aria-label={`Change phone prefix, currently ${name} ${dial}`}
          aria-haspopup="dialog"
          title={detecting ? 'Detecting phone prefix from your IP…' : `${name} ${dial}`}
          onClick={() => setPicking(true)}
        >
          <span aria-hidden="true">{isoToFlag(countryIso)}</span>
          {dial}
          <ChevronDown className="icon" aria-hidden />
        </button>
        <input
          id={id}
          name="phone"
          type="tel"
          className="input input--l"
          autoComplete="tel-national"
          placeholder="50 000 0000"
          value={phone}
          aria-invalid={error !== '' || undefined}
          aria-describedby={`${id}-error`}
          onChange={(event) => setPhone(event.currentTarget.value.replace(/[^+\d\s().-]/g, ''))}
        />
      </div>
      <FieldFeedback id={`${id}-error`} message={error} />
      <CountryPickerPopup
        open={isPicking}
        selectedIso={countryIso}
        onSelect={setCountryIso}
        onClose={() => setPicking(false)}
        returnFocusRef={prefix}
      />
    </div>
  );
};
