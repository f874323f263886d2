/*
 * Draws a phone number as a prefix button and a text input, over state that the caller owns. The
 * button opens a country picker, whose choice goes to state.setCountryIso, while the input sends
 * its text to state.setPhone. Nothing is validated here: the caller passes in the finished error,
 * which is shown with the input.
 */
import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { withPlainDigits } from '../../../typedText';
import { Icon, TextField } from '../../../ui';
import { countryByIso, isoToFlag } from '../registration/dialCountries';
import type { PhoneRegistrationState } from '../registration/usePhoneRegistration';
import { CountryPickerPopup } from './CountryPickerPopup';

type PhoneRegistrationFieldProps = {
  state: PhoneRegistrationState;
  error: string;
  size?: 'm' | 'l';
  isDisabled?: boolean;
};

export const PhoneRegistrationField = ({ state, error, size = 'l', isDisabled }: PhoneRegistrationFieldProps) => {
  // The popup is mounted only while this is true, and asks through onClose to be unmounted.
  const [isPicking, setPicking] = useState(false);
  // Handed to the popup as its anchor, so it must stay on the prefix button.
  const prefix = useRef<HTMLButtonElement>(null);
  const { name, dial } = countryByIso(state.countryIso);

  // Typed text is reduced to plus signs, digits, spaces, dots, parentheses and hyphens before it
  // is stored, so 612x34 becomes 61234.
  return (
    <div className="phone">
      <button
        ref={prefix}
        type="button"
        className="phone__prefix"
        aria-label={`Change phone prefix, currently ${name} ${dial}`}
        aria-haspopup="dialog"
        disabled={isDisabled}
        title={state.detecting ? 'Looking up the prefix of your country…' : `${name} ${dial}`}
        onClick={() => setPicking(true)}
      >
        <span className="flag" aria-hidden="true">
          {isoToFlag(state.countryIso)}
        </span>
        {dial}
        <Icon of={ChevronDown} />
      </button>
      <TextField
        label="Phone number"
        type="tel"
        name="phone"
        size={size}
        disabled={isDisabled}
        autoComplete="tel-national"
        placeholder="50 000 0000"
        value={state.phone}
        error={error}
        onChange={(text) => state.setPhone(withPlainDigits(text).replace(/[^+\d\s().-]/g, ''))}
      />
      {isPicking && (
        <CountryPickerPopup
          selectedIso={state.countryIso}
          onSelect={state.setCountryIso}
          onClose={() => setPicking(false)}
          anchorRef={prefix}
        />
      )}
    </div>
  );
};
