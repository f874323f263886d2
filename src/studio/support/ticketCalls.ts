/*
 * Wraps the ticket methods of the desktop bridge so that a rejected call becomes a failure the
 * caller can show. Each method starts the host call with the current token and passes the promise
 * to ask, which also covers a missing method and an empty message. Answers that carry a whole
 * conversation go on through askForTicket, which checks the record.
 */
import type { SupportTicketRequest, TicketAttachment } from '../../../bridge/account/contactTickets';
import type { Failure, Result } from '../../../bridge/declaration';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import {
  normalizeTicketDetail,
  normalizeTicketSummary,
  type SupportTicketDetail,
  type SupportTicketSummary,
} from './ticketRecords';

const MOST_OPEN = 3;
const UNAVAILABLE: Failure = { ok: false, message: 'Contact support is not available here.' };

export type TicketList = { tickets: readonly SupportTicketSummary[]; openCount: number; maxOpen: number };

type Given = {
  host: VarNeloBridge['contactTickets'];
  token: () => string;
  onTokenRefused: () => void;
};

/** Each call returns checked records, or a failure with a sentence for the operator. */
export const createTicketCalls = ({ host, token, onTokenRefused }: Given) => {
  const ask = async <Answer>(asked: Promise<Result<Answer>> | undefined, fallback: string): Promise<Result<Answer>> => {
    if (!asked) return UNAVAILABLE;
    // This failure has no status, so saysNothing treats it as no answer, and deliver looks for the
    // message before it is sent again.
    const answer = await asked.catch((): Failure => ({ ok: false, message: fallback }));
    if (answer.ok) return answer;
    // The failure is still returned, with its other fields kept, so the caller can unlock its
    // draft.
    if (answer.authInvalid) onTokenRefused();
    return { ...answer, message: answer.message || fallback };
  };
  const askForTicket = async (
    asked: Promise<Result<{ ticket: unknown }>> | undefined,
    fallback: string,
  ): Promise<Result<{ ticket: SupportTicketDetail }>> => {
    const answer = await ask(asked, fallback);
    if (!answer.ok) return answer;
    const ticket = normalizeTicketDetail(answer.ticket);
    // An unreadable ticket also fails without a status: a reply may have arrived all the same, and
    // deliver will look for it.
    return ticket ? { ok: true, ticket } : { ok: false, message: fallback };
  };

  return {
    list: async (): Promise<Result<TicketList>> => {
      const fallback = 'Your tickets are temporarily unavailable. Please try again.';
      const answer = await ask(host?.mine?.({ token: token() }), fallback);
      if (!answer.ok) return answer;
      const tickets = answer.tickets.flatMap((ticket) => normalizeTicketSummary(ticket) ?? []);
      // Both defaults apply only to undefined. Without openCount, the states waiting-team,
      // answered and closed count as 2 open.
      const { openCount = tickets.filter(({ state }) => state !== 'closed').length, maxOpen = MOST_OPEN } = answer;
      return { ok: true, tickets, openCount, maxOpen };
    },
    get: (ticketId: string) =>
      askForTicket(
        host?.get?.({ token: token(), ticketId }),
        'This ticket is temporarily unavailable. Please try again.',
      ),
    reply: (ticketId: string, message: string, attachments: TicketAttachment[]) =>
      askForTicket(
        host?.reply?.({ token: token(), ticketId, message, attachments }),
        'Your reply was not sent. Please try again.',
      ),
    close: (ticketId: string) =>
      askForTicket(host?.close?.({ token: token(), ticketId }), 'The ticket was not closed. Please try again.'),
    create: (ticket: SupportTicketRequest) =>
      ask(
        host?.create?.({ token: token(), ...ticket }),
        'The support form is temporarily unavailable. Please try again.',
      ),
  };
};
export type TicketCalls = ReturnType<typeof createTicketCalls>;
