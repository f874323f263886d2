import { call } from '../declaration';
import type { AuthAnswer, VerificationChannel } from './auth';

/** The fields of an account's profile. Birthdays are dd/mm/yyyy. */
export const ACCOUNT_FIELDS = [
  'fullName',
  'nickname',
  'email',
  'phoneNumber',
  'location',
  'birthday',
  'category',
] as const;
export type AccountField = (typeof ACCOUNT_FIELDS)[number];
export type AccountFields = Partial<Record<AccountField, string>>;

export type AccountUpdate = { token?: string; userId: string; fields: AccountFields };
/** A new address waits for the code that was sent to it; the account keeps its present one until then. */
export type AccountUpdated = {
  /** Contains the changed account. */
  token?: string;
  verificationChannel?: VerificationChannel;
  pendingEmail?: string;
};
/** The details are saved, but the code for the new address was not sent. */
export type CodeNotSent = { token?: string; codeNotSent?: true; pendingEmail?: string };
export type AccountUpdateAnswer =
  ({ ok: true } & AccountUpdated) | (Omit<Extract<AuthAnswer, { ok: false }>, 'token'> & CodeNotSent);

export type EmailCode = { token?: string; email: string; code: string };
export type PasswordChange = { token?: string; oldPassword: string; newPassword: string };

export const account = {
  domain: 'account',
  members: {
    update: call<AccountUpdate, AccountUpdateAnswer>(),
    changePassword: call<PasswordChange, AuthAnswer<{ message: string }>>(),
    verifyEmailChange: call<EmailCode, AuthAnswer<{ status: number; token: string; email: string }>>(),
    resendEmailChange: call<{ token?: string }, AuthAnswer<{ status: number }>>(),
  },
};
