import { randomInt } from 'node:crypto';
import { Refusal } from '../http/refusal';
import type { Account, Accounts, Channel } from './accounts';
import type { Post } from './post';

const CODE_LASTS_MS = 5 * 60 * 1000;
const MOST_TRIES = 5;

type Sent = { code: string; channel: Channel; address: string; expiresAt: number; tries: number };

/** Where the account's next code goes. The Studio derives the same channel from the access token. */
export const verificationChannel = (account: Account): Channel =>
  account.phoneNumberToChange ? 'sms' : account.verificationChannel;

const addressFor = (account: Account, channel: Channel): string =>
  channel === 'sms' ? account.phoneNumberToChange || account.phoneNumber : account.pendingEmail || account.email;

/** Four-digit codes that prove that an address belongs to its account. */
export const createVerification = ({ accounts, post }: { accounts: Accounts; post: Post }) => {
  const sent = new Map<string, Sent>();

  const send = (account: Account, channel = verificationChannel(account)): void => {
    const code = String(randomInt(10_000)).padStart(4, '0');
    const address = addressFor(account, channel);
    sent.set(account.id, { code, channel, address, expiresAt: Date.now() + CODE_LASTS_MS, tries: 0 });
    post.send({ to: address, text: 'Your VarNelo verification code is', code });
  };

  return {
    send,
    /** Sends one unless the last one is still good. */
    sendWhenNeeded: (account: Account): void => {
      if ((sent.get(account.id)?.expiresAt ?? 0) < Date.now()) send(account);
    },
    /** Confirms the address that the code was sent to, and makes it the account's. */
    confirm: (account: Account, code: string, channel: string): Account => {
      const wanted = sent.get(account.id);
      if (!wanted || wanted.expiresAt < Date.now() || wanted.tries >= MOST_TRIES)
        throw new Refusal(400, 'This code has expired. Request a new code.', { code: 'CODE_EXPIRED' });
      wanted.tries += 1;
      if (wanted.code !== code || wanted.channel !== channel)
        throw new Refusal(400, 'The code you entered is incorrect.', { code: 'CODE_INCORRECT' });
      const confirmed =
        wanted.channel === 'sms'
          ? { phoneNumber: wanted.address, phoneNumberToChange: '' }
          : { email: wanted.address, pendingEmail: '' };
      const changed = accounts.change(account, { ...confirmed, isConfirmed: true });
      sent.delete(account.id);
      return changed;
    },
  };
};
export type Verification = ReturnType<typeof createVerification>;
