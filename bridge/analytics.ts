/*
 * Declares three calls in the domain `analytics`, without payload or answer types.
 */
import { openCall } from './declaration';

export const analytics = {
  domain: 'analytics',
  members: {
    session: openCall(),
    events: openCall(),
    broadcast: openCall(),
  },
};
