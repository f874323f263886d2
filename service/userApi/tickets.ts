/*
 * Keeps the support tickets of all accounts in one data file and answers the calls that users and
 * the team make about them. A user's message passes the sign-in, the form reader and the checks on
 * text and pictures before anything is stored. Handlers never change a ticket in place: they build
 * a changed copy and hand it to store, which writes it back under the same id. Each message moves
 * the state between waiting-team and answered until one side closes the ticket, and from then on
 * further messages are refused.
 */
import { newId } from '../accounts/accounts';
import { signedInTeam } from '../accounts/team';
import { pictureType } from '../data/pictures';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import type { UserServices } from './services';

/**
 * Counts tickets that are not closed, so an answered one still takes a place until somebody closes
 * it.
 */
const MOST_OPEN = 3;
const MOST_SCREENSHOTS = 4;
const LARGEST_SCREENSHOT = 5 * 1024 * 1024;
const LONGEST_MESSAGE = 1000;
const MOST_MESSAGES = 100;
const SCREENSHOT_FOLDER = 'images/tickets/';

type Said = { id: string; from: 'user' | 'staff'; authorName: string; body: string; screenshots: string[]; at: string };
/** Its pictures are saved only once the ticket has accepted the message. */
type Read = Omit<Said, 'screenshots'> & { pictures: Buffer[] };
type Ticket = {
  id: string;
  accountId: string;
  reference: string;
  fullName: string;
  category: string;
  product: string;
  client: string;
  diagnostics: string;
  state: 'waiting-team' | 'answered' | 'closed';
  isUnread: boolean;
  closedAt: string;
  closedBy: '' | 'user' | 'staff';
  /** The first message and every reply. */
  said: Said[];
};

/**
 * Wraps the raw bytes in a Response so that the platform's own form parser does the work. The
 * boundary between the parts stands in the content-type header, so that header must go along;
 * without a usable one formData throws, and the caller gets a 400.
 */
const readForm = async ({ bytes, headers }: Call): Promise<FormData> => {
  try {
    return await new Response(new Uint8Array(bytes), {
      headers: { 'content-type': headers['content-type'] ?? '' },
    }).formData();
  } catch {
    throw new Refusal(400, 'The form could not be read.');
  }
};

export const ticketRoutes = ({ signIns, rooms, screenshots, dataFile }: UserServices): Routes => {
  const file = dataFile<{ list: Ticket[] }>('tickets', { list: [] });
  const ofAccount = (accountId: string) => file.read().list.filter((ticket) => ticket.accountId === accountId);
  // Adds a ticket with a new id and otherwise swaps the stored one for the given object, as a
  // whole. Read the ticket immediately before storing it, with no await in between, or a change
  // made meanwhile is overwritten.
  const store = (ticket: Ticket): Ticket => {
    file.update(({ list }) => {
      const place = list.findIndex(({ id }) => id === ticket.id);
      // Keep its place: opening a ticket must not move it in the list.
      return { list: place < 0 ? [...list, ticket] : list.with(place, ticket) };
    });
    return ticket;
  };

  const readSaid = async (form: FormData, by: Pick<Said, 'from' | 'authorName'>): Promise<Read> => {
    // A form writes each line break as two characters.
    const body = asText(form.get('message')).replaceAll('\r\n', '\n');
    const files = form.getAll('attachments');
    // An attachment that arrives as plain text becomes an empty buffer, so it still counts as a
    // picture and meets the same checks as a file.
    const pictures = await Promise.all(
      files.map(async (given) =>
        typeof given === 'string' ? Buffer.alloc(0) : Buffer.from(await given.arrayBuffer()),
      ),
    );
    if (body.length < 2 || body.length > LONGEST_MESSAGE) throw new Refusal(400, 'Write up to 1000 characters.');
    if (pictures.length > MOST_SCREENSHOTS) throw new Refusal(400, 'You can add up to four screenshots.');
    // The type is judged from the bytes, not from the name or type that the form gives. An unknown
    // type becomes an empty string, which fails the pattern.
    if (pictures.some((picture) => !/png|jpeg/.test(pictureType(picture) ?? '')))
      throw new Refusal(400, 'Screenshots must be PNG or JPEG images.');
    if (pictures.some(({ length }) => length > LARGEST_SCREENSHOT))
      throw new Refusal(413, 'Each screenshot must be 5 MB or smaller.');
    return { ...by, id: newId(), body, pictures, at: new Date().toISOString() };
  };
  // Puts ids in the place of the picture bytes, so the data file stays small. Call it only after
  // the last check that can refuse the message.
  const keepSaid = ({ pictures, ...said }: Read): Said => ({ ...said, screenshots: pictures.map(screenshots.keep) });

  // The first entry of said is the ticket's own message and does not count as a reply: three
  // entries give a replyCount of 2. Without replies, lastMessageAt is the time of the first
  // message.
  const summaryOf = ({ said: [first, ...replies], ...ticket }: Ticket) => ({
    id: ticket.id,
    reference: ticket.reference,
    category: ticket.category,
    product: ticket.product,
    message: first?.body,
    createdAt: first?.at,
    state: ticket.state,
    unread: ticket.isUnread,
    replyCount: replies.length,
    lastMessageAt: (replies.at(-1) ?? first)?.at,
  });
  const detailOf = (ticket: Ticket, { calledAt }: Call) => {
    // Only ids are stored. The full address is made for each call from the address at which the
    // service was called.
    const addresses = (said?: Said) => said?.screenshots.map((id) => `${calledAt}/${SCREENSHOT_FOLDER}${id}`) ?? [];
    const [first, ...replies] = ticket.said;
    return {
      ...summaryOf(ticket),
      canReply: ticket.state !== 'closed',
      fullName: ticket.fullName,
      attachments: addresses(first),
      closedAt: ticket.closedAt,
      closedBy: ticket.closedBy,
      replies: replies.map((reply) => ({
        id: reply.id,
        from: reply.from,
        authorName: reply.authorName,
        body: reply.body,
        createdAt: reply.at,
        attachments: addresses(reply),
      })),
    };
  };

  // Searches only the caller's own tickets, so the id of somebody else's ticket gives the same 404
  // as one that does not exist.
  const own = (call: Call): Ticket => {
    const { account } = signIns.signedIn(call);
    const ticket = ofAccount(account.id).find(({ id }) => id === call.params.id);
    if (!ticket) throw new Refusal(404, 'There is no such ticket.');
    return ticket;
  };
  const checkOpen = (ticket: Ticket): Ticket => {
    if (ticket.state === 'closed') throw new Refusal(409, 'This ticket is closed.');
    return ticket;
  };
  // Closing twice is refused by checkOpen, so the first closedAt and closedBy stay as they are.
  const closed = (ticket: Ticket, closedBy: Ticket['closedBy']): Ticket =>
    store({ ...checkOpen(ticket), state: 'closed', closedBy, closedAt: new Date().toISOString() });

  const byReference = (call: Call): Ticket => {
    signedInTeam(signIns, call);
    // References are stored in capitals, so vn-4b7e2a in the path finds VN-4B7E2A.
    const ticket = file.read().list.find(({ reference }) => reference === call.params.reference?.toUpperCase());
    if (!ticket) throw new Refusal(404, `There is no ticket ${call.params.reference}.`);
    return checkOpen(ticket);
  };

  return {
    'GET tickets/mine': (call) => {
      const tickets = ofAccount(signIns.signedIn(call).account.id);
      const openCount = tickets.filter(({ state }) => state !== 'closed').length;
      // New tickets are appended, so reversing puts the newest first. map has made a new array,
      // and the stored list keeps its order.
      return { tickets: tickets.map(summaryOf).reverse(), openCount, maxOpen: MOST_OPEN };
    },
    'GET tickets/mine/:id': (call) => ({ ticket: detailOf(store({ ...own(call), isUnread: false }), call) }),
    'POST tickets/mine/:id/reply': async (call) => {
      const { account } = signIns.signedIn(call);
      checkOpen(own(call));
      const reply = await readSaid(await readForm(call), { from: 'user', authorName: account.fullName });
      // Looked up again because the ticket may have been closed or answered while the form was
      // being read. Storing the earlier copy would undo that.
      const ticket = checkOpen(own(call));
      if (ticket.said.length >= MOST_MESSAGES)
        throw new Refusal(409, 'This ticket is full. Close it and open a new one.');
      const said = [...ticket.said, keepSaid(reply)];
      return { ticket: detailOf(store({ ...ticket, state: 'waiting-team', said }), call) };
    },
    'POST tickets/mine/:id/close': (call) => ({ ticket: detailOf(closed(own(call), 'user'), call) }),
    'POST tickets/app-ticket': async (call) => {
      const { account } = signIns.signedIn(call);
      const form = await readForm(call);
      const text = (name: string) => asText(form.get(name));
      const checkRoom = () => {
        if (ofAccount(account.id).filter(({ state }) => state !== 'closed').length < MOST_OPEN) return;
        throw new Refusal(400, `You have ${MOST_OPEN} open tickets. Close one of them first.`);
      };
      checkRoom();
      const read = await readSaid(form, { from: 'user', authorName: text('fullName') });
      // Another ticket of this account may have been stored while the pictures were read. Nothing
      // is awaited from here to store, so this count still holds when the ticket is added.
      checkRoom();
      const first = keepSaid(read);
      const id = newId();
      const { reference } = store({
        id,
        accountId: account.id,
        reference: `VN-${id.slice(-6).toUpperCase()}`,
        said: [first],
        fullName: text('fullName'),
        category: text('category'),
        product: text('product'),
        client: text('client'),
        diagnostics: text('diagnostics'),
        state: 'waiting-team',
        isUnread: false,
        closedAt: '',
        closedBy: '',
      });
      const count = first.screenshots.length;
      // JSON.stringify escapes line breaks, which keeps each ticket on one line of the log.
      console.log(`Ticket ${reference} of ${account.email}, ${count} screenshots: ${JSON.stringify(first.body)}`);
      return { reference };
    },

    /** The team's answer. Without a text, it closes the ticket. */
    'POST tickets/team/:reference': (call) => {
      const ticket = byReference(call);
      const body = asText(call.body.text);
      if (!body) {
        closed(ticket, 'staff');
        return;
      }
      const authorName = 'Mara, VarNelo team';
      const reply: Said = {
        id: newId(),
        from: 'staff',
        authorName,
        body,
        screenshots: [],
        at: new Date().toISOString(),
      };
      // The ticket stays unread until its owner opens it by id. It is stored before the account is
      // told, so a Studio that fetches it at once finds the answer.
      store({ ...ticket, state: 'answered', isUnread: true, said: [...ticket.said, reply] });
      const { id: ticketId, reference } = ticket;
      rooms.tellAccount(ticket.accountId, 'ticket-reply', { ticketId, reference, authorName });
    },

    [`GET ${SCREENSHOT_FOLDER}:id`]: ({ params }) => {
      const picture = screenshots.find(params.id ?? '');
      if (!picture) throw new Refusal(404, 'There is no such picture.');
      return new Reply(200, picture, { 'content-type': pictureType(picture) ?? 'image/png' });
    },
  };
};
