import { newId } from '../accounts/accounts';

export type ProviderUser = { provider: string; email: string; fullName: string };

/**
 * The provider tokens that this service trusts. It cannot ask a provider who somebody is, so it accepts only tokens
 * that it has issued itself. Tests get them through the control interface.
 */
export const createProviders = () => {
  const users = new Map<string, ProviderUser>();
  return {
    issueToken: (user: ProviderUser): string => {
      const token = newId();
      users.set(token, user);
      return token;
    },
    userOf: (provider: string, token: string): ProviderUser | undefined => {
      const user = users.get(token);
      return user?.provider === provider ? user : undefined;
    },
  };
};
export type Providers = ReturnType<typeof createProviders>;
