import { call, event, type Namespace, type Result } from '../declaration';
import type { Signed } from '../guests/production';
import type { TicketReply } from '../guests/roomEvents';

/** The page passes the file itself. A host outside the page receives its bytes. */
export type TicketAttachment = { name: string; type: 'image/png' | 'image/jpeg'; bytes: Blob };

export type SupportTicketRequest = {
  email: string;
  fullName: string;
  category: string;
  message: string;
  product: string;
  /** The operator's program and system, as JSON. */
  client: string;
  /** Left out when the operator does not want to send it. */
  diagnostics?: string;
  attachments: TicketAttachment[];
};

/** The records are exactly as the service returns them. The page reads them. */
export type TicketList = { tickets: unknown[]; openCount?: number; maxOpen?: number };

type OneTicket = Signed & { ticketId: string };
type TicketAnswer = Result<{ ticket: unknown }>;

export const contactTickets = {
  domain: 'contact-tickets',
  members: {
    mine: call<Signed, Result<TicketList>>(),
    get: call<OneTicket, TicketAnswer>(),
    reply: call<OneTicket & { message: string; attachments: TicketAttachment[] }, TicketAnswer>(),
    close: call<OneTicket, TicketAnswer>(),
    create: call<Signed & SupportTicketRequest, Result<{ reference: string }>>(),
    notifyReply: call<TicketReply, { ok: boolean }>('contact-tickets:notify'),
    onOpenTicket: event<{ ticketId: string }>('contact-tickets:open'),
  },
} as const satisfies Namespace;
