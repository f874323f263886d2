/*
 * Declares contact ticket calls with loosely typed requests and answers, and an event whose
 * payload reaches listeners as sent.
 */
import { event, openCall } from './declaration';

export const contactTickets = {
  domain: 'contact-tickets',
  members: {
    mine: openCall(),
    get: openCall(),
    reply: openCall(),
    close: openCall(),
    create: openCall(),
    notifyReply: openCall('contact-tickets:notify'),
    onOpenTicket: event<unknown>('contact-tickets:open'),
  },
};
