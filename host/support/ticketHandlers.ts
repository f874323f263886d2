/*
 * Answers the page's five ticket calls by turning each into one request to the service. Every call
 * goes through a shared step that finds the token, sends the request and turns a failure into an
 * answer the page can show, so service errors are not thrown at the page. Calls about a single
 * ticket add a second step that picks the ticket from the response. Replies and new tickets are
 * sent as forms because they can carry screenshots, and they get a longer time limit.
 */
import type { TicketList } from '../../bridge/account/contactTickets';
import type { Failure, Result } from '../../bridge/declaration';
import { type Fields, fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, isMissingOrInvalidVarNeloKey, normalizeAxiosError, statusOf } from '../api/failures';
import { signedOut } from '../api/refusals';
import type { ServerClients, UserApiOptions } from '../api/serverClients';
import type { AccountSession } from '../auth/accountSession';
import type { Shared } from '../shared';
import { readAttachments } from './attachments';

/** Four screenshots can be 20 MB, which takes minutes on a slow connection. */
const FORM_WITHIN_MS = 5 * 60_000;
const LONGEST_ID = 64;
const LONGEST_MESSAGE = 1000;
const TOO_MANY_REQUESTS = 'Too many requests, please try again later.';

/**
 * Turns a failed request into the page's answer. A 409 adds closed: true, and a 401 or a key
 * failure sets authInvalid. A 429 gets the fixed text only if the service sent no message of its
 * own; other failures get the normalized message, for which the caller's fallback is passed along.
 */
const failureOf = (failure: unknown, fallback: string): Failure => {
  const status = statusOf(failure);
  const { message, error } = fieldsOf(failure instanceof ApiFailure ? failure.data : undefined);
  const isUnexplained = status === 429 && !firstText(message, error);
  return {
    ok: false,
    status,
    authInvalid: status === 401 || isMissingOrInvalidVarNeloKey(failure),
    ...(status === 409 && { closed: true }),
    message: isUnexplained ? TOO_MANY_REQUESTS : normalizeAxiosError(failure, fallback),
  };
};

/**
 * Trims before cutting, so spaces at the start do not use up the 1000 characters.
 */
const messageOf = (given: unknown): string => textOf(given).trim().slice(0, LONGEST_MESSAGE);

/**
 * Parts follow the order of the given fields, and the files come last. All files share the name
 * "attachments", which works because append adds a value where set would replace the earlier one.
 */
const formOf = (fields: Record<string, string>, attachments: unknown): FormData => {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  for (const file of readAttachments(attachments)) form.append('attachments', file);
  return form;
};

/**
 * The id comes from the page, so it is made a string, cut and then encoded. A slash in it becomes
 * %2F and cannot start another path segment. Cutting after encoding could split such a sequence.
 */
const pathOf = ({ ticketId }: { ticketId: string }): string =>
  `tickets/mine/${encodeURIComponent(String(ticketId).slice(0, LONGEST_ID))}`;

type Given = Pick<Shared, 'bridge'> & {
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'tokenFromPayload'>;
};

/**
 * Handles the messages between the operator and the support team. The service's records are passed to the page
 * unchanged.
 */
export const registerTicketHandlers = ({ bridge, clients, account }: Given): void => {
  const ask = async (
    payload: unknown,
    { path, fallback, ...options }: UserApiOptions & { path: string; fallback: string },
  ): Promise<{ ok: true; fields: Fields } | Failure> => {
    // Without a token, the call ends here with status 401 and no request is made. The token is
    // also placed after the other options below, so they cannot replace it.
    const token = account.tokenFromPayload(payload);
    if (!token) return { ...signedOut, status: 401 };
    try {
      const { data } = await clients.userAxios(path, { ...options, token });
      return { ok: true, fields: fieldsOf(data) };
    } catch (failure) {
      return failureOf(failure, fallback);
    }
  };
  // Passes a failure on as it is and otherwise hands over only the ticket field, without checking
  // its shape. Reply and close therefore also answer with the ticket the service returns.
  const askForTicket = async (...asked: Parameters<typeof ask>) => {
    const answer = await ask(...asked);
    return answer.ok ? ({ ok: true, ticket: answer.fields.ticket } as const) : answer;
  };

  bridge.answer('contactTickets', 'mine', async (payload): Promise<Result<TicketList>> => {
    const fallback = 'Your tickets are temporarily unavailable. Please try again.';
    const answer = await ask(payload, { path: 'tickets/mine', fallback });
    if (!answer.ok) return answer;
    // The page can rely on tickets being a list, since anything else becomes an empty one. The two
    // counts are left out unless they are numbers, so a missing count is not mistaken for zero.
    const { tickets, openCount, maxOpen } = answer.fields;
    return {
      ok: true,
      tickets: Array.isArray(tickets) ? tickets : [],
      ...(typeof openCount === 'number' && { openCount }),
      ...(typeof maxOpen === 'number' && { maxOpen }),
    };
  });
  bridge.answer('contactTickets', 'get', (payload) =>
    askForTicket(payload, {
      path: pathOf(payload),
      fallback: 'This ticket is temporarily unavailable. Please try again.',
    }),
  );
  // The message is sent as a form even without screenshots, so the request has the same format
  // either way.
  bridge.answer('contactTickets', 'reply', (payload) =>
    askForTicket(payload, {
      path: `${pathOf(payload)}/reply`,
      method: 'POST',
      body: formOf({ message: messageOf(payload.message) }, payload.attachments),
      timeoutMs: FORM_WITHIN_MS,
      fallback: 'Your reply was not sent. Please try again.',
    }),
  );
  bridge.answer('contactTickets', 'close', (payload) =>
    askForTicket(payload, {
      path: `${pathOf(payload)}/close`,
      method: 'POST',
      body: {},
      fallback: 'The ticket was not closed. Please try again.',
    }),
  );
  bridge.answer('contactTickets', 'create', async (payload): Promise<Result<{ reference: string }>> => {
    const { product, client, diagnostics } = payload;
    // Each text is cut to a fixed length before sending. Product, client and diagnostics are added
    // only if they are not empty, and the order here is the order of the form's parts.
    const fields = {
      email: textOf(payload.email).trim().toLowerCase().slice(0, 254),
      fullName: textOf(payload.fullName).trim().slice(0, 50),
      category: textOf(payload.category).slice(0, 60),
      message: messageOf(payload.message),
      ...(product && { product: textOf(product).slice(0, 40) }),
      ...(client && { client: textOf(client).slice(0, 2000) }),
      ...(diagnostics && { diagnostics: textOf(diagnostics).slice(0, 20_000) }),
    };
    const answer = await ask(payload, {
      path: 'tickets/app-ticket',
      method: 'POST',
      body: formOf(fields, payload.attachments),
      timeoutMs: FORM_WITHIN_MS,
      fallback: 'The support form is temporarily unavailable. Please try again.',
    });
    return answer.ok ? { ok: true, reference: textOf(answer.fields.reference) } : answer;
  });
};
