/*
 * Declares six `invite-settings` calls without type arguments; `setAutoJoinOwnVero` passes its own
 * name.
 */
import { openCall } from './declaration';

export const inviteSettings = {
  domain: 'invite-settings',
  members: {
    load: openCall(),
    setMode: openCall(),
    allow: openCall(),
    disallow: openCall(),
    unblock: openCall(),
    setAutoJoinOwnVero: openCall('invite-settings:set-own-live'),
  },
};
