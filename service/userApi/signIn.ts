import { hashPassword, isPassword, randomPassword } from '../accounts/passwords';
import { checkPassword } from '../accounts/profileRules';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

const RECOVERY_LASTS_MS = 60 * 60 * 1000;

export const signInRoutes = (services: UserServices): Routes => {
  const { accounts, signIns, challenge, passwordCheck, verification, mail } = services;
  /** New passwords that were sent. The old one stays valid until the new one is used. */
  const recoveries = new Map<string, { passwordHash: string; expiresAt: number }>();

  const isRecovery = async (accountId: string, password: string): Promise<boolean> => {
    const recovery = recoveries.get(accountId);
    if (!recovery || recovery.expiresAt < Date.now()) return false;
    return isPassword(password, recovery.passwordHash);
  };

  const readOld = (encrypted: unknown): string => (encrypted ? challenge.read(asText(encrypted)) : '');

  return {
    'GET auth/hex-code': () => ({ currentSalt: challenge.currentSalt }),

    'POST auth/login': async ({ body }) => {
      const password = challenge.read(asText(body.token));
      const email = asText(body.email).toLowerCase();
      const account = accounts.findBy('email', email);
      // Checked before failed tries count, so a reset password works even after others' wrong guesses.
      if (account && (await isRecovery(account.id, password))) {
        recoveries.delete(account.id);
        accounts.change(account, { passwordHash: await hashPassword(password), isEmailProven: true });
        signIns.endOthers(account.id);
        passwordCheck.startAnew(email);
      } else if (!(await passwordCheck.isOwner(email, password)) || !account) {
        throw new Refusal(401, 'Email or password is incorrect.', { code: 'INVALID_CREDENTIALS' });
      }
      if (!account.isConfirmed || account.phoneNumberToChange) verification.sendWhenNeeded(account);
      return signIns.start(account);
    },

    'POST auth/refresh': ({ body }) => signIns.refresh(asText(body.refreshToken), asText(body.refreshRequestId)),

    'POST auth/logout': (call) => {
      const signedIn = signIns.findSignedIn(call.bearer);
      if (signedIn) signIns.end(signedIn.signIn.id);
      signIns.endByRefreshToken(asText(call.body.refreshToken));
      return { ok: true };
    },

    'POST auth/change-password': async (call) => {
      const { account, signIn } = signIns.signedInAsOwner(call);
      const { oldPassword, newPassword } = call.body;
      const password = challenge.read(asText(newPassword));
      const isOwner =
        !account.passwordHash ||
        // If the answer was lost, the same change is sent again, so the new password counts, too.
        (await passwordCheck.isOwner(account.email, readOld(oldPassword), password));
      if (!isOwner) throw new Refusal(400, 'Your current password is incorrect.', { field: 'oldPassword' });
      checkPassword(password);
      accounts.change(account, { passwordHash: await hashPassword(password) });
      signIns.endOthers(account.id, signIn.id);
      return { message: 'Your password has been changed.' };
    },

    // An unknown address gets the same answer, so that nobody can find out who has an account. Only the terminal tells.
    'POST auth/reset-password': async ({ body }) => {
      const password = randomPassword();
      const passwordHash = await hashPassword(password);
      const account = accounts.findBy('email', asText(body.email).toLowerCase());
      if (account) {
        recoveries.set(account.id, { passwordHash, expiresAt: Date.now() + RECOVERY_LASTS_MS });
        mail.send({
          to: account.email,
          text: 'Your new password, valid for one hour. Signing in with it replaces the old one:',
          code: password,
        });
      } else {
        console.log('A new password was requested, but no account here has that address.');
      }
      return { message: 'Password reset email sent.' };
    },
  };
};
