/*
 * Asks the service whether the value of a registration field is available, and which country
 * belongs to the caller's IP address. An unsuccessful or incomplete answer becomes a default with
 * `ok: false`, while a rejected request is passed on to the caller.
 */
import type { CountryGuess, FieldAvailability } from '../../bridge/account/auth';
import { fieldsOf, textOf } from '../../bridge/reading';
import { isSuccess } from '../api/http';
import type { ServerClients } from '../api/serverClients';

type Dependencies = Pick<ServerClients, 'userApiStatus'>;

const COUNTRY_FALLBACK = { ok: false, countryCode: 'IL', countryName: 'Israel' } as const;

export const validateRegistrationField = async (
  payload: { field: string; value: unknown },
  { userApiStatus }: Dependencies,
): Promise<FieldAvailability> => {
  const field = textOf(payload.field);
  if (!field) return { ok: false, available: true };
  const { status, data } = await userApiStatus('validate', { method: 'POST', body: { [field]: payload.value } });
  // The name of the flag depends on the field: for `nickname`, it is `nicknameIsAvailable`.
  const available = fieldsOf(data)[`${field}IsAvailable`];
  // Without a clear answer, the value counts as available, so that a failing check does not report
  // it as taken.
  if (!isSuccess(status) || available === undefined) return { ok: false, status, available: true };
  return { ok: true, available: Boolean(available) };
};

export const countryByIp = async ({ userApiStatus }: Dependencies): Promise<CountryGuess> => {
  const { status, data } = await userApiStatus('auth/country-by-ip');
  const countryCode = textOf(fieldsOf(data).countryCode).trim().toUpperCase();
  const countryName = textOf(fieldsOf(data).countryName).trim();
  // Both the code and the name are required, so a partial answer is never mixed with the fallback.
  if (!isSuccess(status) || !countryCode || !countryName) return { ...COUNTRY_FALLBACK, status };
  return { ok: true, status, countryCode, countryName };
};
