/*
 * Declares two calls and an event for the `hardware` domain.
 */
import { event, openCall } from './declaration';

export const hardware = {
  domain: 'hardware',
  members: {
    prepare: openCall(),
    status: openCall(),
    onPreparing: event<unknown>(),
  },
};
