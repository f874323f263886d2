import { call, type Result } from '../declaration';
import type { AuthAnswer, SignedIn } from './auth';

/** A comment by the host of a broadcast. The service passes it on unchanged. */
export type HostComment = Record<string, unknown> & { id: string; value: string };

export const user = {
  domain: 'user',
  members: {
    refresh: call<{ token?: string }, AuthAnswer<SignedIn>>(),
    setHandle: call<{ token?: string; nickname: string; category: string }, AuthAnswer<SignedIn>>(),
    postComment: call<
      { token?: string; streamId: string; comment: HostComment },
      Result<{ status: number; data: unknown }>
    >(),
  },
};
