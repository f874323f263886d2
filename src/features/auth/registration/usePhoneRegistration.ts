/*
 * Holds the country and typed text of a phone number, and hands out setters that mark them as
 * edited. The first entry comes from the stored location and number, or else from the browser's
 * language. If neither is stored, a lookup by IP address follows, whose answer may replace the
 * country as long as nothing has been edited.
 */
import { useEffect, useRef, useState } from 'react';
import { countryByIso, isKnownCountry } from './dialCountries';
import { countryForPhoneNumber, countryFromLocation, phoneInputFromStoredNumber } from './phoneNumber';

export type PhoneRegistrationState = {
  countryIso: string;
  setCountryIso: (iso: string) => void;
  phone: string;
  setPhone: (text: string) => void;
  /** The service is finding out in which country this computer is. */
  detecting: boolean;
};

const startFrom = (location: string, number: string) => {
  const fromLocation = countryFromLocation(location, navigator.language);
  const countryIso = number ? countryForPhoneNumber(number, fromLocation).iso : fromLocation;
  return { countryIso, phone: phoneInputFromStoredNumber(number, countryIso) };
};

/** A phone number as a country and a typed text. If nothing is stored, the service guesses the country. */
export const usePhoneRegistrationState = (storedLocation: string, storedNumber: string): PhoneRegistrationState => {
  const [entry, setEntry] = useState(() => startFrom(storedLocation, storedNumber));
  const [detecting, setDetecting] = useState(() => !storedLocation && !storedNumber);
  // A ref, because the lookup reads it after its wait and must see an edit made in the meantime.
  const isEdited = useRef(false);
  // Keeps the first value of detecting, which itself turns false later.
  const startedEmpty = useRef(detecting);

  useEffect(() => {
    if (!startedEmpty.current) return;
    let isGone = false;
    const detect = async () => {
      const answer = await window.varnelo?.auth?.countryByIp?.().catch(() => undefined);
      if (isGone) return;
      const found = answer?.ok ? (answer.countryCode ?? '') : '';
      if (!isEdited.current && isKnownCountry(found)) setEntry((current) => ({ ...current, countryIso: found }));
      setDetecting(false);
    };
    detect();
    return () => {
      isGone = true;
    };
  }, []);

  const edit = (change: Partial<typeof entry>) => {
    isEdited.current = true;
    setEntry((current) => ({ ...current, ...change }));
  };
  return {
    ...entry,
    detecting,
    // An unknown code turns into the fallback country here.
    setCountryIso: (iso) => edit({ countryIso: countryByIso(iso).iso }),
    setPhone: (phone) => edit({ phone }),
  };
};
