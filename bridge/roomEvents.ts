/*
 * Declares the `room-events` domain: calls for subscriptions, and events whose payloads are
 * `unknown` until the receiver narrows them.
 */
import { event, openCall } from './declaration';

export const roomEvents = {
  domain: 'room-events',
  members: {
    subscribe: openCall(),
    unsubscribe: openCall(),
    subscribeAccount: openCall(),
    unsubscribeAccount: openCall(),
    onChanged: event<unknown>(),
    onVero: event<unknown>(),
    onAccount: event<unknown>(),
    onTicketReply: event<unknown>(),
  },
};
