import { ENVIRONMENT } from '../../../config/serverEnvironment';
import { OTP_EXPIRY_SECONDS } from './verification';

/** When the service last sent a code for this window. In the storage, because the page may reload after a sign-in. */
const KEY = 'varnelo:code-sent-at';

export const noteSentCode = (): void => sessionStorage.setItem(KEY, String(Date.now()));

/** False after a saved sign-in was restored: then the service sends no code by itself. */
export const isCodeUnderWay = (): boolean =>
  Date.now() - Number(sessionStorage.getItem(KEY)) < OTP_EXPIRY_SECONDS * 1000;

/** The local service sends no mail: it prints its messages. */
export const whereMessagesArrive = (otherwise: string): string =>
  ENVIRONMENT === 'local' ? 'It is in the terminal from which you started Studio.' : otherwise;
