import { Refusal } from '../http/refusal';
import type { Accounts } from './accounts';
import { isPassword } from './passwords';
import { createTries, TRIES_COUNT_MINUTES } from './tries';

/** Whether somebody knows the password that belongs to an e-mail address. */
export const createPasswordCheck = ({ findBy }: Accounts) => {
  const tries = createTries();
  return {
    /** An address without an account is answered, and refused, like any other: nobody learns who has one. */
    isOwner: async (email: string, password: string): Promise<boolean> => {
      if (tries.areUsedUp(email))
        throw new Refusal(
          429,
          `Too many wrong passwords. Try again in ${TRIES_COUNT_MINUTES} minutes, or reset your password.`,
          { code: 'TOO_MANY_TRIES' },
        );
      // Counted before the answer is known: many that are asked at once are many tries.
      tries.add(email);
      const hashOf = () => findBy('email', email)?.passwordHash ?? '';
      const hash = hashOf();
      // Checking takes a while, in which the password may have been replaced.
      const isOwner = (await isPassword(password, hash)) && hash === hashOf();
      if (isOwner) tries.forget(email);
      return isOwner;
    },
    startAnew: tries.forget,
  };
};
export type PasswordCheck = ReturnType<typeof createPasswordCheck>;
