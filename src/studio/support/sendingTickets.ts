/*
 * Sends new tickets and replies so that a message whose answer got lost is looked for before it is
 * sent again. sendTicket and sendReply check the draft, then hand send three functions: one gives
 * the ids known before, one sends, one looks for the message. send stores the attempt in the
 * draft, lets deliver choose between looking and sending, and then clears the draft or records the
 * failure. isBusy in the draft is the lock, and unanswered carries an open attempt over to the
 * next try.
 */
import type { Failure, Result } from '../../../bridge/declaration';
import type { StudioRuntime } from '../../config/studioRuntime';
import type { StudioState, StudioUser } from '../runtime';
import { buildTicketClientInfo, buildTicketDiagnostics } from './clientInfo';
import { askTwice, deliver, saysNothing } from './delivery';
import { type Attempt, type createDrafts, NEW_TICKET, readScreenshots, type TicketForm } from './drafts';
import type { TicketCalls } from './ticketCalls';
import type { SupportTicketDetail } from './ticketRecords';
import { SHORTEST_REPLY, type TicketFields, validateTicketForm } from './ticketRules';

const UNREADABLE: Failure = { ok: false, message: 'A screenshot could not be read. Remove it and choose it again.' };

/**
 * Name and email of the sender. Valid values of the account are fixed, unless the service has refused them; the operator
 * can edit the others.
 */
export const readWriter = (
  user: StudioUser | null,
  { wasRefused, ...typed }: Pick<TicketForm, 'fullName' | 'email' | 'wasRefused'>,
) => {
  const known = {
    fullName: String(user?.fullName || user?.name || '').trim(),
    email: String(user?.email ?? '').trim(),
  };
  // category and message are empty just to fill the shape; of the errors, only those for fullName
  // and email are read.
  const errors = validateTicketForm({ ...known, category: '', message: '' });
  const read = (name: 'fullName' | 'email') => {
    const isKnown = !errors[name] && !wasRefused;
    // A valid account email wins over a typed one. Once the service has refused it, the typed
    // value counts, even an empty one, because ?? falls back to the account only while nothing was
    // typed.
    return { isKnown, value: isKnown ? known[name] : (typed[name] ?? known[name]) };
  };
  return { fullName: read('fullName'), email: read('email') };
};

/** The form and the server may change white space. */
const plain = (text: string): string => text.replace(/\s+/g, ' ').trim();
/**
 * A record belongs to the attempt if its id is new and its text equals one of those sent. With
 * knownIds ['a'] and the text 'Help', an older ticket 'a' saying 'Help' does not match, but 'b'
 * does.
 */
const isOfAttempt =
  ({ texts, knownIds }: Attempt) =>
  (id: string, text: string): boolean =>
    !knownIds.includes(id) && texts.some((sent) => plain(sent) === plain(text));

type Given = {
  calls: TicketCalls;
  drafts: ReturnType<typeof createDrafts>;
  state: () => StudioState;
  runtime: StudioRuntime;
  page: Window;
  onSent: (reference: string) => void;
  onTicket: (ticket: SupportTicketDetail) => void;
  onFailed: (key: string, failure: Failure) => void;
};

/** Sends drafts to the support team, each only once. After a failure the draft stays, with the reason. */
export const createTicketSending = ({ calls, drafts, ...given }: Given) => {
  type Sent = { message: string };
  type Means<Arrived> = {
    /** The ids that the service has before this attempt. */
    known: () => Promise<Result<{ ids: readonly string[] }>>;
    send: (message: string) => Promise<Result<{ arrived: Arrived }>>;
    find: (isSent: ReturnType<typeof isOfAttempt>) => Promise<Result<{ arrived: Arrived | undefined }>>;
  };

  const send = async <Arrived extends Sent>(key: string, means: Means<Arrived>): Promise<Arrived | undefined> => {
    const { message: written, unanswered } = drafts.read(key);
    const message = written.trim();
    // Set before the first await, and the callers test isBusy in the same run, so a second click
    // finds the draft locked.
    drafts.change(key, { isBusy: true, error: '' });
    // An attempt passed here stays in the draft and makes the next try look first; undefined lets
    // that try start afresh.
    const fail = (failure: Failure, attempt: Attempt | undefined) => {
      drafts.change(key, { isBusy: false, error: failure.message, unanswered: attempt });
      if (key === NEW_TICKET && !saysNothing(failure)) drafts.changeForm({ wasRefused: true });
      given.onFailed(key, failure);
      return undefined;
    };

    // After an unanswered attempt the old ids are used again: a fresh list could already hold the
    // lost message and make it count as known. A failure here leaves nothing to look for, as
    // nothing was sent.
    const known = unanswered ? undefined : await askTwice(means.known);
    if (known && !known.ok) return fail(known, undefined);
    // If 'Hello' got no answer and the draft now says 'Hello again', texts holds both, and either
    // one is recognized.
    const attempt = {
      texts: [...(unanswered?.texts ?? []), message],
      knownIds: unanswered?.knownIds ?? known?.ids ?? [],
    };
    // If the page dies on the way, the next one has to know of this attempt.
    drafts.change(key, { unanswered: attempt });
    const delivered = await deliver({
      isUncertain: unanswered !== undefined,
      send: () => means.send(message),
      find: () => means.find(isOfAttempt(attempt)),
    });
    if (!delivered.ok) return fail(delivered.failure, delivered.isUncertain ? attempt : undefined);
    // 'Hello' may be what arrived while the draft says 'Hello again'; then the draft stays,
    // unlocked and without an attempt, and its next send reads the ids anew.
    const { arrived } = delivered;
    // If the operator edited the draft after the attempt that arrived, the edited text is still unsent.
    if (plain(arrived.message) === plain(message)) drafts.clear(key);
    else drafts.change(key, { isBusy: false, unanswered: undefined });
    return arrived;
  };
  const withScreenshots = async <Answer>(
    key: string,
    use: (attachments: Awaited<ReturnType<typeof readScreenshots>>) => Promise<Result<Answer>>,
  ): Promise<Result<Answer>> => {
    const attachments = await readScreenshots(drafts.read(key).shots).catch(() => undefined);
    // Status 400 marks this as a clear failure. Without a status, saysNothing would take it for a
    // lost answer, and deliver would search for a message that never left.
    return attachments ? use(attachments) : { ...UNREADABLE, status: 400 };
  };

  const requestOf = ({ category, product, includesDetails }: TicketForm, fields: TicketFields) => {
    const { runtime, page, state } = given;
    return {
      ...fields,
      category,
      product,
      client: JSON.stringify(buildTicketClientInfo(runtime, page)),
      ...(includesDetails && { diagnostics: buildTicketDiagnostics(runtime, state(), page) }),
    };
  };

  const sendTicket = async (): Promise<void> => {
    const { message, isBusy } = drafts.read(NEW_TICKET);
    if (isBusy) return;
    const { form } = drafts.store.getState();
    const { fullName, email } = readWriter(given.state().user, form);
    const writer = { fullName: fullName.value.trim(), email: email.value.trim() };
    const fields = { ...writer, category: form.category, message: message.trim() };
    const errors = validateTicketForm(fields);
    // Written even when empty, to remove the errors of the try before.
    drafts.changeForm({ errors });
    if (Object.keys(errors).length > 0) return;

    const sent = await send(NEW_TICKET, {
      known: async () => {
        const list = await calls.list();
        return list.ok ? { ok: true, ids: list.tickets.map(({ id }) => id) } : list;
      },
      send: (text) =>
        withScreenshots(NEW_TICKET, async (attachments) => {
          const answer = await calls.create({ ...requestOf(form, fields), attachments });
          return answer.ok ? { ok: true, arrived: { reference: answer.reference, message: text } } : answer;
        }),
      find: async (isSent) => {
        const list = await calls.list();
        return list.ok ? { ok: true, arrived: list.tickets.find(({ id, message }) => isSent(id, message)) } : list;
      },
    });
    if (sent) given.onSent(sent.reference);
  };

  const sendReply = async (shown: SupportTicketDetail): Promise<void> => {
    const { id: ticketId } = shown;
    const { message, isBusy } = drafts.read(ticketId);
    if (isBusy || message.trim().length < SHORTEST_REPLY) return;
    const sent = await send(ticketId, {
      known: async () => ({ ok: true, ids: shown.replies.map(({ id }) => id) }),
      send: (text) =>
        withScreenshots(ticketId, async (attachments) => {
          const answer = await calls.reply(ticketId, text, attachments);
          return answer.ok ? { ok: true, arrived: { ticket: answer.ticket, message: text } } : answer;
        }),
      find: async (isSent) => {
        const answer = await calls.get(ticketId);
        if (!answer.ok) return answer;
        // Only the operator's own replies count, so a staff reply with the same text is not taken
        // for the lost one.
        const reply = answer.ticket.replies.find(({ id, from, body }) => from === 'user' && isSent(id, body));
        return { ok: true, arrived: reply && { ticket: answer.ticket, message: reply.body } };
      },
    });
    if (sent) given.onTicket(sent.ticket);
  };

  return { sendTicket, sendReply };
};
