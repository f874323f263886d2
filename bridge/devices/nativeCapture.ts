/*
 * Declares two calls and an event for the `native-capture` domain.
 */
import { event, openCall } from '../declaration';

export const nativeCapture = {
  domain: 'native-capture',
  members: {
    available: openCall(),
    connect: openCall(),
    onHostGone: event(),
  },
};
