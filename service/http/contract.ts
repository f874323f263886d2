/*
 * Refuses a call with status 426 unless its `x-app-version` header equals the contract version
 * exactly; a missing header is refused too.
 */
import { Refusal } from './refusal';
import type { Call } from './routes';

const CONTRACT_VERSION = '3.0.0';

export const checkVersion = ({ headers }: Call): void => {
  if (headers['x-app-version'] === CONTRACT_VERSION) return;
  throw new Refusal(426, 'This version of VarNelo is not supported. Please update it.', {
    code: 'APP_VERSION_NOT_SUPPORTED',
  });
};
