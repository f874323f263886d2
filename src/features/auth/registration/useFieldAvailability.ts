import { useEffect, useState } from 'react';

type AvailabilityField = 'email' | 'nickname' | 'phoneNumber';

/** `available` is null while it is unknown. Only false counts as taken; the service checks again on submit. */
export type FieldAvailability = { checking: boolean; available: boolean | null };

const ASK_AFTER_MS = 600;
const UNKNOWN: FieldAvailability = { checking: false, available: null };

const askService = async (field: AvailabilityField, value: string): Promise<boolean | null> => {
  try {
    const answer = await window.varnelo?.auth?.validateField?.({ field, value });
    return answer?.ok ? Boolean(answer.available) : null;
  } catch {
    return null;
  }
};

/** Asks the service after a pause in typing, and uses only the answer for the current text. */
export const useFieldAvailability = (
  field: AvailabilityField,
  value: string,
  isEnabled: boolean,
): FieldAvailability => {
  const isAsked = isEnabled && value !== '';
  const [answer, setAnswer] = useState<{ value: string; available: boolean | null }>();

  useEffect(() => {
    if (!isAsked) return;
    let isSuperseded = false;
    const timer = setTimeout(async () => {
      const available = await askService(field, value);
      if (!isSuperseded) setAnswer({ value, available });
    }, ASK_AFTER_MS);
    return () => {
      isSuperseded = true;
      clearTimeout(timer);
      setAnswer(undefined);
    };
  }, [field, value, isAsked]);

  if (!isAsked) return UNKNOWN;
  return answer?.value === value
    ? { checking: false, available: answer.available }
    : { checking: true, available: null };
};
