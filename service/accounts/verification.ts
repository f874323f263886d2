import { randomInt } from 'node:crypto';
import { Refusal } from '../http/refusal';
import type { Account, Accounts, Channel } from './accounts';
import type { Mail } from './mail';
import { createTries, TRIES_COUNT_MINUTES } from './tries';

const CODE_LASTS_MS = 5 * 60 * 1000;

type Sent = {
  code: string;
  channel: Channel;
  address: string;
  expiresAt: number;
  /** The code has confirmed its address. It succeeds again, in case the answer was lost. */
  isUsed?: boolean;
};

/** The channel of the account's next code. The Studio derives the same one from the access token. */
export const verificationChannel = (account: Account): Channel =>
  account.phoneNumberToChange ? 'sms' : account.verificationChannel;

const addressFor = (account: Account, channel: Channel): string =>
  channel === 'sms' ? account.phoneNumberToChange || account.phoneNumber : account.pendingEmail || account.email;

/** Four-digit codes that prove that an address belongs to its account. */
export const createVerification = ({ accounts, mail }: { accounts: Accounts; mail: Mail }) => {
  const sent = new Map<string, Sent>();
  const tries = createTries();

  const send = (account: Account, channel = verificationChannel(account)): void => {
    const code = String(randomInt(10_000)).padStart(4, '0');
    const address = addressFor(account, channel);
    mail.send({ to: address, text: 'Your VarNelo verification code is', code });
    sent.set(account.id, { code, channel, address, expiresAt: Date.now() + CODE_LASTS_MS });
  };

  return {
    send,
    sendAgain: (account: Account, channel: Channel): void => {
      if (tries.areUsedUp(account.id))
        throw new Refusal(429, `Too many wrong codes. Request a new code in ${TRIES_COUNT_MINUTES} minutes.`, {
          code: 'TOO_MANY_TRIES',
        });
      send(account, channel);
    },
    /** Sends a code unless the last one is still valid. */
    sendWhenNeeded: (account: Account): void => {
      const last = sent.get(account.id);
      if (!last || last.isUsed || last.expiresAt < Date.now()) send(account);
    },
    /** Confirms the address that the code was sent to, and makes it the account's. */
    confirm: (account: Account, code: string, channel: string): Account => {
      const wanted = sent.get(account.id);
      if (!wanted || wanted.expiresAt < Date.now() || tries.areUsedUp(account.id))
        throw new Refusal(400, 'This code has expired. Request a new code.', { code: 'CODE_EXPIRED' });
      if (wanted.code !== code || wanted.channel !== channel) {
        tries.add(account.id);
        throw new Refusal(400, 'The code you entered is incorrect.', { code: 'CODE_INCORRECT' });
      }
      if (wanted.isUsed) return account;
      const confirmed =
        wanted.channel === 'sms'
          ? { phoneNumber: wanted.address, phoneNumberToChange: '' }
          : { email: wanted.address, pendingEmail: '', isEmailProven: true };
      const changed = accounts.change(account, { ...confirmed, isConfirmed: true });
      sent.set(account.id, { ...wanted, isUsed: true });
      tries.forget(account.id);
      return changed;
    },
  };
};
export type Verification = ReturnType<typeof createVerification>;
