/*
 * Declares one call that takes a string or `null` and answers `true`.
 */
import { call } from '../declaration';

export const studioConfig = {
  domain: 'studio-config',
  members: {
    setAccount: call<string | null, true>(),
  },
};
