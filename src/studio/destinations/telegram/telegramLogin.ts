/*
 * Runs the Telegram login as a small state machine around a store that the dialog reads. Each
 * `submit` sends what the current step needs, and the answer leads to the next step, an error or
 * the end. The counter `latest` ties an answer to its request, so that one arriving after the
 * dialog was closed changes nothing in the store. Steps from the service are checked before use,
 * and refusals are turned into texts for the operator. An attempt that is given up is cancelled at
 * the service.
 */
import type { ConnectedPlatformAccount, TelegramAnswer, TelegramRefusal } from '../../../../bridge/broadcast/platforms';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { fieldsOf, textOf } from '../../../../bridge/reading';
import { createStore, patch } from '../../../store';

export type TelegramStep =
  | { status: 'done' }
  | { status: 'code'; attemptId: string; codeType?: string; codeLength?: number }
  | { status: 'password'; attemptId: string; passwordHint?: string };

/**
 * Checks a step from outside before it is trusted with the state. Unknown states, and a code or
 * password step without an attempt id, give undefined.
 */
export const readTelegramLoginStep = (value: unknown): TelegramStep | undefined => {
  const step = fieldsOf(value);
  // Comes before the check of the id, because a finished login needs none.
  if (step.status === 'done') return { status: 'done' };
  const attemptId = textOf(step.attemptId);
  if (!attemptId) return undefined;
  const codeType = textOf(step.codeType);
  // A missing length becomes NaN, which fails `> 0` below, so the field is left out and the dialog
  // uses its own limit.
  const codeLength = Number(step.codeLength);
  const passwordHint = textOf(step.passwordHint);
  if (step.status === 'code')
    return { status: 'code', attemptId, ...(codeType && { codeType }), ...(codeLength > 0 && { codeLength }) };
  if (step.status === 'password') return { status: 'password', attemptId, ...(passwordHint && { passwordHint }) };
  return undefined;
};

const EXPIRED = 'This Telegram login expired. Start again.';
const CODE_EXPIRED = 'That code expired. Start again to get a new one.';
const TEXTS = new Map([
  ['TELEGRAM_LOGIN_NOT_FOUND', EXPIRED],
  ['PHONE_CODE_INVALID', 'That code is not right. Check it and try again.'],
  ['PHONE_CODE_EXPIRED', CODE_EXPIRED],
  ['PASSWORD_HASH_INVALID', 'That password is not right. Try again.'],
  ['TELEGRAM_PHONE_INVALID', 'That phone number is not valid. Include the country code, for example +1 555 123 4567.'],
  ['TELEGRAM_NOT_CONFIGURED', 'Telegram is not available right now. Try again later.'],
]);

/**
 * A known code wins over the status: `PHONE_CODE_INVALID` with status 400 gives the text about a
 * wrong code. Without a known code the status decides, and then the service's own message.
 */
export const telegramLoginErrorText = ({ code = '', status, message }: Partial<TelegramRefusal>): string => {
  const known = TEXTS.get(code);
  if (known) return known;
  // Kept out of the table because the service's message, if there is one, is preferred here.
  if (code === 'TELEGRAM_FLOOD_WAIT')
    return message || 'Telegram asked us to wait before trying again. Try again in a few minutes.';
  if (status === 404) return EXPIRED;
  if (status === 410) return CODE_EXPIRED;
  if (status === 429) return message || 'Too many attempts. Try again in a few minutes.';
  return message || 'Telegram login went wrong. Please try again.';
};

export type TelegramLogin = {
  isOpen: boolean;
  /**
   * Undefined means that the phone number is still to be sent. `done` is excluded because the
   * login closes instead of storing it.
   */
  step?: Exclude<TelegramStep, { status: 'done' }>;
  phone: string;
  code: string;
  password: string;
  isBusy: boolean;
  error: string;
};
const EMPTY: TelegramLogin = {
  isOpen: false,
  step: undefined,
  phone: '',
  code: '',
  password: '',
  isBusy: false,
  error: '',
};

type Given = {
  /**
   * A function, so the bridge is looked up at each use and may be absent.
   */
  telegram: () => NonNullable<VarNeloBridge['platforms']>['telegram'];
  onDone: (accounts: ConnectedPlatformAccount[] | undefined) => unknown;
};

/** Signs in to Telegram with a phone number, a code and, if the account has one, a password. */
export const createTelegramLogin = ({ telegram, onDone }: Given) => {
  const store = createStore<TelegramLogin>(EMPTY);
  /** Rises with every request, and when the dialog closes. Answers to older requests are ignored. */
  let latest = 0;

  // Cancels the stored attempt, or the given one if its answer came too late to be stored. A
  // failed cancellation is ignored, as the login is given up anyway.
  const abandon = (attemptId = store.getState().step?.attemptId) => {
    if (attemptId)
      telegram()
        ?.cancel?.({ attemptId })
        .catch(() => {});
  };
  const end = () => {
    // Makes the answer to a pending request outdated.
    latest += 1;
    store.update(() => EMPTY);
  };

  // Chooses the request by step. Undefined means that the bridge does not offer it, which `submit`
  // reports as unavailable.
  const ask = (): Promise<TelegramAnswer> | undefined => {
    const { step, phone, code, password } = store.getState();
    if (!step) return telegram()?.startPhone?.({ phone: phone.trim() });
    const { attemptId } = step;
    if (step.status === 'code') return telegram()?.submitCode?.({ attemptId, code: code.trim() });
    // The password leaves the store before it is sent; the request uses the local copy. After a
    // refusal it has to be typed again.
    patch(store, { password: '' });
    return telegram()?.submitPassword?.({ attemptId, password });
  };

  const refuse = (answer: TelegramRefusal) => {
    const isUnknown = answer.code === 'TELEGRAM_LOGIN_NOT_FOUND' || answer.status === 404;
    const isExpired = answer.code === 'PHONE_CODE_EXPIRED' || answer.status === 410;
    // Must come before the patch, since `abandon` reads the attempt id from the step that the
    // patch removes.
    if (isExpired) abandon();
    // Without a step the dialog is back at the phone number, which is still filled in. After other
    // refusals the step stays for another try.
    patch(store, {
      ...((isUnknown || isExpired) && { step: undefined }),
      error: answer.authInvalid
        ? 'Your VarNelo session needs a fresh sign-in. Sign in again, then connect Telegram.'
        : telegramLoginErrorText(answer),
    });
  };

  return {
    store,
    open: () => {
      // Opening twice would otherwise wipe a login in progress.
      if (store.getState().isOpen || !telegram()) return;
      latest += 1;
      store.update(() => ({ ...EMPTY, isOpen: true }));
    },
    type: (fields: Partial<Pick<TelegramLogin, 'phone' | 'code' | 'password'>>) => patch<TelegramLogin>(store, fields),
    close: () => {
      // Has to run before `end`, which clears the step and with it the attempt id.
      abandon();
      end();
    },
    submit: async () => {
      // One request at a time: a second Enter during a request does nothing.
      if (store.getState().isBusy) return;
      latest += 1;
      // Example: opening sets `latest` to 1 and submitting to 2. Closing and opening again make it
      // 4, so the answer for 2 is outdated.
      const own = latest;
      patch(store, { isBusy: true });
      const message = 'Telegram login could not be reached. Check your connection and try again.';
      // A rejected request becomes an ordinary refusal, so it takes the same path as one from the
      // service.
      const answer = await ask()?.catch((): TelegramRefusal => ({ ok: false, authInvalid: false, message }));
      const step = answer?.ok ? readTelegramLoginStep(answer.step) : undefined;
      if (own !== latest) {
        // The dialog was closed, so tell the service not to wait for a code.
        if (step && step.status !== 'done') abandon(step.attemptId);
        return;
      }
      // The code is cleared after every current answer, right or wrong, while the phone number
      // stays for a new start.
      patch(store, { isBusy: false, code: '' });
      if (!answer) patch(store, { error: 'Telegram login is not available in this build.' });
      else if (!answer.ok) refuse(answer);
      else if (!step) patch(store, { error: 'Telegram login returned an unexpected answer. Please try again.' });
      else if (step.status !== 'done') patch(store, { step, error: '' });
      else {
        // Closes the dialog and clears the fields first, so it does not stay open while `onDone`
        // works.
        end();
        await onDone(answer.accounts);
      }
    },
  };
};
