/*
 * Declares the account calls of the `user` domain; two name their request and answer types, while
 * `postComment` is open.
 */
import type { AuthAnswer, SignedIn } from './auth';
import { call, openCall } from './declaration';

export const user = {
  domain: 'user',
  members: {
    refresh: call<{ token?: string }, AuthAnswer<SignedIn>>(),
    setHandle: call<{ token?: string; nickname: string; category: string }, AuthAnswer<SignedIn>>(),
    postComment: openCall(),
  },
};
