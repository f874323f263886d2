import { Refusal } from '../http/refusal';
import type { Accounts } from './accounts';
import { isPassword } from './passwords';
import { createTries, TRIES_COUNT_MINUTES } from './tries';

/** Checks whether somebody knows the password of an e-mail address. */
export const createPasswordCheck = ({ findBy }: Accounts) => {
  const tries = createTries();
  return {
    /** One of the passwords is enough. An address without an account is treated like any other, so that nobody learns who has one. */
    isOwner: async (email: string, ...passwords: string[]): Promise<boolean> => {
      if (tries.areUsedUp(email))
        throw new Refusal(
          429,
          `Too many wrong passwords. Try again in ${TRIES_COUNT_MINUTES} minutes, or reset your password.`,
          { code: 'TOO_MANY_TRIES' },
        );
      // Counted before the check, so that many parallel calls count as many tries.
      tries.add(email);
      const hashOf = () => findBy('email', email)?.passwordHash ?? '';
      const hash = hashOf();
      // The password may have been replaced during the check.
      const matches = await Promise.all(passwords.map((password) => isPassword(password, hash)));
      const isOwner = matches.includes(true) && hash === hashOf();
      if (isOwner) tries.forget(email);
      return isOwner;
    },
    startAnew: tries.forget,
  };
};
export type PasswordCheck = ReturnType<typeof createPasswordCheck>;
