export const MINIMUM_AGE = 13;

const isoDate = (date: Date) => date.toISOString().slice(0, 10);

/** A date field uses yyyy-mm-dd, the service dd/mm/yyyy. */
export const birthdayIsoToBackend = (value: string): string =>
  value.trim().replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$3/$2/$1');
export const birthdayBackendToIso = (value: string): string =>
  value.trim().replace(/^(\d{2})\/(\d{2})\/(\d{4})$/, '$3-$2-$1');

/** The latest birthday that is old enough for an account. */
export const maximumBirthdayIso = (today = new Date()): string =>
  isoDate(new Date(Date.UTC(today.getUTCFullYear() - MINIMUM_AGE, today.getUTCMonth(), today.getUTCDate())));

export const isCalendarDate = (value: string): boolean => {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(value)) return false;
  const date = new Date(`${value}T00:00:00Z`);
  return !Number.isNaN(date.getTime()) && isoDate(date) === value;
};
