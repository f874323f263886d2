/*
 * Declares four calls of the `invitations` domain without type arguments.
 */
import { openCall } from './declaration';

export const invitations = {
  domain: 'invitations',
  members: {
    pending: openCall(),
    hold: openCall(),
    accept: openCall(),
    decline: openCall(),
  },
};
