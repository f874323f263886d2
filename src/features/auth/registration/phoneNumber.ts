import { getAsYouType, parsePhoneNumber } from 'awesome-phonenumber';
import { COUNTRY_DIAL_CODES, countryByIso, type DialCountry } from './dialCountries';

/** Keeps only the digits, and a "+" at the start. */
export const normalizePhone = (text: string): string =>
  `${text.trim().startsWith('+') ? '+' : ''}${text.replace(/\D/g, '')}`;

/** The number as the service stores it. A prefix in the text wins over the selected country. */
export const composeInternationalPhone = (countryIso: string, input: string): string => {
  const text = input.trim();
  if (!text) return '';
  const { number } = parsePhoneNumber(text, { regionCode: countryByIso(countryIso).iso });
  return number?.e164 ?? normalizePhone(text);
};

const NOT_GEOGRAPHIC = '001';
const longestDialFirst = COUNTRY_DIAL_CODES.toSorted((one, other) => other.dial.length - one.dial.length);

/** Several countries share a dial code. The numbering plans decide first, then the selected country. */
export const countryForPhoneNumber = (number: string, preferredIso: string): DialCountry => {
  const normal = normalizePhone(number);
  const preferred = countryByIso(preferredIso);
  if (!normal.startsWith('+')) return preferred;
  const { valid, regionCode } = parsePhoneNumber(normal);
  // For an invalid number, the library just returns the largest country with this dial code.
  if (regionCode && (valid || regionCode === NOT_GEOGRAPHIC)) return countryByIso(regionCode);
  if (normal.startsWith(preferred.dial)) return preferred;
  return longestDialFirst.find(({ dial }) => normal.startsWith(dial)) ?? preferred;
};

/** A stored number in the national form that its owner would type. */
export const phoneInputFromStoredNumber = (stored: string, countryIso: string): string => {
  const normal = normalizePhone(stored);
  const national = normal.startsWith('+') ? parsePhoneNumber(normal).number?.national : undefined;
  if (national) return national;
  const { dial } = countryForPhoneNumber(normal, countryIso);
  return normal.startsWith(dial) ? normal.slice(dial.length) : normal;
};

export const formatPhoneAsTyped = (countryIso: string, input: string): string => {
  const typed = input.replace(/[^\d+]/g, '');
  const formatter = getAsYouType(countryByIso(countryIso).iso);
  return [...typed].reduce((_shown, character) => formatter.addChar(character), '') || typed;
};

export const isValidPhoneNumber = (international: string): boolean => parsePhoneNumber(international).valid;

/** Finds the country of a stored location, or else of the browser's language. */
export const countryFromLocation = (location: string, language: string): string => {
  const wanted = location.trim().toLowerCase();
  const named = COUNTRY_DIAL_CODES.find(({ iso }) => iso.toLowerCase() === wanted);
  const found = named ?? COUNTRY_DIAL_CODES.find(({ name }) => name.toLowerCase() === wanted);
  return (found ?? countryByIso(language.split('-')[1] ?? '')).iso;
};
