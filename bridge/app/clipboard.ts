/*
 * Declares one call that takes a bare string and answers with a `Result`.
 */
import { call, type Result } from '../declaration';

export const clipboard = {
  domain: 'clipboard',
  members: {
    writeText: call<string, Result>(),
  },
};
