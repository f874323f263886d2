/*
 * Declares three calls in the domain `announcements`, without payload or answer types.
 */
import { openCall } from './declaration';

export const announcements = {
  domain: 'announcements',
  members: {
    next: openCall(),
    shown: openCall(),
    clicked: openCall(),
  },
};
