/*
 * Adapts the phone field of the registration form to the account settings. It keeps the country
 * and the text as typed, and hands the parent the two combined as an international number. The
 * parent hears of it only after an entry, so mounting the field does not count as an edit.
 */
import { useState } from 'react';
import { PhoneRegistrationField } from '../../../features/auth/form/PhoneRegistrationField';
import { validatePhoneField } from '../../../features/auth/registration/fieldRules';
import {
  composeInternationalPhone,
  countryForPhoneNumber,
  countryFromLocation,
  formatPhoneAsTyped,
  phoneInputFromStoredNumber,
} from '../../../features/auth/registration/phoneNumber';

type Props = {
  /** The account's number. It is read once: give the component a new `key` when it changes. */
  saved: string;
  /** The name or the code of a country. */
  location: string;
  isDisabled: boolean;
  /** Gets the number in international form. */
  onChange: (number: string) => void;
};

const startFrom = ({ saved, location }: Props) => {
  // The text is prepared for the same country that is preselected, so the two start as a matching
  // pair.
  const { iso } = countryForPhoneNumber(saved, countryFromLocation(location, navigator.language));
  return { countryIso: iso, phone: phoneInputFromStoredNumber(saved, iso) };
};

export const PhoneNumberField = (props: Props) => {
  const [entry, setEntry] = useState(() => startFrom(props));
  const enter = (countryIso: string, text: string) => {
    // Formatting depends on the country, so a change of country also passes through here with the
    // text already typed.
    const phone = formatPhoneAsTyped(countryIso, text);
    setEntry({ countryIso, phone });
    props.onChange(composeInternationalPhone(countryIso, phone));
  };
  // Worked out from the entry at each render. An empty result shows no error.
  const number = composeInternationalPhone(entry.countryIso, entry.phone);
  return (
    <PhoneRegistrationField
      size="m"
      isDisabled={props.isDisabled}
      error={number ? validatePhoneField(number).message : ''}
      state={{
        ...entry,
        detecting: false,
        setCountryIso: (countryIso) => enter(countryIso, entry.phone),
        setPhone: (text) => enter(entry.countryIso, text),
      }}
    />
  );
};
