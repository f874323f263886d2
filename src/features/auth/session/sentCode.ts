import { OTP_EXPIRY_SECONDS } from './verification';

/** When the service has last sent a code for this window. After a sign-in the page may load again. */
const KEY = 'varnelo:code-sent-at';

export const noteSentCode = (): void => sessionStorage.setItem(KEY, String(Date.now()));

/** False when a kept sign-in was restored, for which the service sends nothing by itself. */
export const isCodeUnderWay = (): boolean =>
  Date.now() - Number(sessionStorage.getItem(KEY)) < OTP_EXPIRY_SECONDS * 1000;
