/*
 * Turns unknown answers of the service into ticket records with fixed fields.
 * normalizeTicketSummary and normalizeTicketDetail both start from readTicket, which gives
 * undefined for a ticket without an id, and add the fields of the list or the conversation. Other
 * missing or unexpected values get a default instead of failing the record.
 */
import { fieldsOf, firstText, textOf } from '../../../bridge/reading';

type Ticket = {
  id: string;
  reference: string;
  category: string;
  product: string;
  message: string;
  /** ISO times, empty when the service sent none. */
  createdAt: string;
  state: 'waiting-team' | 'answered' | 'closed';
};
export type SupportTicketSummary = Ticket & { unread: boolean; replyCount: number };

export type TicketReply = {
  id: string;
  from: 'user' | 'staff';
  authorName: string;
  body: string;
  /** The addresses of screenshots. */
  attachments: string[];
  createdAt: string;
};

export type SupportTicketDetail = Ticket & {
  canReply: boolean;
  attachments: string[];
  closedAt: string;
  closedBy: 'user' | 'staff' | 'auto' | undefined;
  replies: TicketReply[];
};

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const addressesOf = (value: unknown): string[] =>
  listOf(value).filter((address): address is string => /^https?:\/\//i.test(textOf(address)));

/** The fields that the list and the conversation share. A ticket without an id cannot be opened, and is left out. */
const readTicket = (given: unknown): Ticket | undefined => {
  const { id, reference, category, product, message, createdAt, state } = fieldsOf(given);
  const known = textOf(id);
  if (!known) return undefined;
  // Without a reference, the id 'abc123def456' gives 'VN-DEF456'. An unknown state becomes
  // waiting-team, which ticketCalls counts as open and countAnsweredTickets leaves out.
  return {
    id: known,
    reference: firstText(reference) || `VN-${known.slice(-6).toUpperCase()}`,
    category: textOf(category),
    product: textOf(product),
    message: textOf(message),
    createdAt: textOf(createdAt),
    state: state === 'answered' || state === 'closed' ? state : 'waiting-team',
  };
};

export const normalizeTicketSummary = (given: unknown): SupportTicketSummary | undefined => {
  const ticket = readTicket(given);
  const { unread, replyCount } = fieldsOf(given);
  // Only the boolean true counts as unread; 1 or 'true' does not.
  return ticket && { ...ticket, unread: unread === true, replyCount: typeof replyCount === 'number' ? replyCount : 0 };
};

export const normalizeTicketDetail = (given: unknown): SupportTicketDetail | undefined => {
  const ticket = readTicket(given);
  if (!ticket) return undefined;
  const { canReply, attachments, closedAt, closedBy, replies } = fieldsOf(given);
  // A boolean canReply wins over the state. A reply from anyone but 'staff' becomes 'user', the
  // side that sendReply searches for its own message. A reply without an id is named by its
  // position, so the first is 'reply-0'; such an id holds only while the order stays the same.
  return {
    ...ticket,
    canReply: typeof canReply === 'boolean' ? canReply : ticket.state !== 'closed',
    attachments: addressesOf(attachments),
    closedAt: textOf(closedAt),
    closedBy: closedBy === 'user' || closedBy === 'staff' || closedBy === 'auto' ? closedBy : undefined,
    replies: listOf(replies)
      .map(fieldsOf)
      .map((reply, position) => ({
        id: textOf(reply.id) || `reply-${position}`,
        from: reply.from === 'staff' ? 'staff' : 'user',
        authorName: textOf(reply.authorName),
        body: textOf(reply.body),
        attachments: addressesOf(reply.attachments),
        createdAt: textOf(reply.createdAt),
      })),
  };
};

/** Counts the tickets that wait for the operator. */
export const countAnsweredTickets = (tickets: readonly SupportTicketSummary[]): number =>
  tickets.filter(({ state }) => state === 'answered').length;
