/*
 * Creates a confirmed account with a filled-in profile, and returns the password beside it,
 * because the account holds only the hash.
 */
import { randomInt } from 'node:crypto';
import { type Account, type Accounts, newId } from './accounts';
import { hashPassword, randomPassword } from './passwords';

/** Creates an account that can go straight to the Studio, with a new random password. */
export const createReadyAccount = async (
  accounts: Accounts,
  given: Partial<Omit<Account, 'id' | 'passwordHash'>> = {},
): Promise<{ account: Account; password: string }> => {
  const password = randomPassword();
  const nickname = `operator.${newId().slice(-6)}`;
  // `given` may replace the values before it. The hash comes after it, so that it fits the
  // returned password.
  const account = accounts.create({
    fullName: 'Studio Operator',
    nickname,
    email: `${nickname}@varnelo.example`,
    phoneNumber: `+491511${String(randomInt(10_000_000)).padStart(7, '0')}`,
    location: 'Germany',
    birthday: '01/02/1990',
    category: 'Content Creator',
    isConfirmed: true,
    isEmailProven: true,
    ...given,
    passwordHash: await hashPassword(password),
  });
  return { account, password };
};
