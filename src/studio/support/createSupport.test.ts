import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { createStore } from '../../store';
import type { StudioState } from '../runtime';
import { createSupport } from './createSupport';
import { NEW_TICKET } from './drafts';

type Declared = Required<NonNullable<VarNeloBridge['contactTickets']>>;
/**
 * Takes `readonly` off the methods, so that a test can exchange one after `launch`.
 */
type Host = { -readonly [Name in keyof Declared]: Declared[Name] };
type Reply = { ticketId: string; reference: string; authorName: string };
/**
 * The answer when nothing came back. It does not tell whether the message arrived, which is the
 * doubt that several tests below are about.
 */
const SILENCE = { ok: false, status: 0, message: 'The server cannot be reached.' } as const;

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Behaves as page storage does for these two methods, with null for a missing key. Each call has
 * its own map, so tests share nothing unless they pass the same storage on.
 */
const storageOfPage = () => {
  const kept = new Map<string, string>();
  return {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
  };
};

/** Support with a stand-in host, which has the tickets in `kept`. */
const launch = (change: Partial<Host> = {}, storage = storageOfPage()) => {
  // Belongs to one launch. A second launch has an empty list even with the same storage, unless a
  // test hands it methods of the first host.
  const kept: { id: string; message: string; state: string }[] = [];
  let tellReply = (_reply: Reply) => {};
  const host: Partial<Host> = {
    mine: async () => ({ ok: true, tickets: kept.map((ticket) => ({ ...ticket })) }),
    get: async ({ ticketId }) => ({ ok: true, ticket: kept.find(({ id }) => id === ticketId) }),
    create: async ({ message }) => {
      // Line breaks come back as CR LF, unlike in the text that was sent, so a plain comparison
      // with the draft would miss a message of several lines.
      kept.push({ id: `ticket${kept.length}`, message: message.replaceAll('\n', '\r\n'), state: 'waiting-team' });
      return { ok: true, reference: `VN-${kept.length}` };
    },
    ...change,
  };
  const user = normalizeVarNeloUser({ _id: 'ines', fullName: 'Inés Falk', email: 'ines@pier9.example' });
  const support = createSupport({
    store: createStore({ user } as StudioState),
    bridge: {
      contactTickets: host,
      roomEvents: {
        // Keeps the listener that support registers, so that `hear` can play a reply coming from
        // the room.
        onTicketReply: (listener) => {
          tellReply = listener;
          return () => {};
        },
      },
    },
    runtime: 'desktop',
    token: () => 'token',
    onTokenRefused: () => {},
    page: { navigator: { userAgent: '' }, screen: {} } as Window,
    storage,
  });
  const { actions, drafts } = support;
  const write = (message: string) => {
    actions.changeTicketForm({ category: 'Other' });
    actions.changeDraft(NEW_TICKET, message);
  };
  // Starts the sending first and then advances five seconds, since awaiting it straight away would
  // hang on any timer inside. The result is the error left at the draft, or 'sent' if there is
  // none.
  const send = async () => {
    const sending = actions.sendTicket();
    await vi.advanceTimersByTimeAsync(5000);
    await sending;
    return drafts.getState().written[NEW_TICKET]?.error ?? 'sent';
  };
  return { ...support, host, kept, write, send, hear: (reply: Reply) => tellReply(reply) };
};

test('a draft survives a crash of the page, until it is sent', async () => {
  const storage = storageOfPage();
  launch({}, storage).write('No sound');
  const next = launch({}, storage);
  // The second instance can know the draft just from the storage, as its state and its host are
  // new.
  expect(next.drafts.getState()).toMatchObject({
    written: { [NEW_TICKET]: { message: 'No sound', shots: [] } },
    form: { category: 'Other' },
  });
  await next.send();
  // A third launch shows that sending also cleared the stored copy, not just the one in memory.
  expect(launch({}, storage).drafts.getState().written).toEqual({});
});

test('a ticket counts as sent if it arrived, although its answer was lost', async () => {
  const { host, kept, write, send, store, actions } = launch();
  const { create } = host;
  // An older ticket with the same text, which must not be mistaken for the new one.
  kept.push({ id: 'old', message: 'No\nsound', state: 'closed' });
  // Stores the ticket, then hides the answer, so support has to find out for itself that it
  // arrived.
  host.create = async (ticket) => {
    await create?.(ticket);
    return SILENCE;
  };
  actions.openSupportView({ name: 'new' });
  write('No\nsound ');
  // Two tickets are the old one and a single new one. With one already there, the new one gets the
  // id 'ticket1', and a second attempt would have made the count 3.
  expect([await send(), kept.length]).toEqual(['sent', 2]);
  expect(store.getState().sentReference).toMatch(/^VN-/);
});

test('a ticket that arrives late is not sent again, and later changes stay in the draft', async () => {
  const { host, kept, write, send, drafts } = launch();
  const { create, mine } = host;
  const held: (() => unknown)[] = [];
  // Holds the delivery back instead of storing the ticket, so the test can let it arrive later.
  host.create = async (ticket) => {
    held.push(() => create?.(ticket));
    return SILENCE;
  };
  write('No sound');
  expect(await send()).toBe(SILENCE.message);

  // Nothing is sent while the service cannot say if the ticket has arrived.
  host.mine = async () => SILENCE;
  await send();
  // Still one attempt: the second sending stopped before `create`, because the list could not be
  // read.
  expect(held).toHaveLength(1);

  // The first ticket arrives now, after its sending was reported as failed, and the list can be
  // read again.
  held[0]?.();
  host.mine = mine;
  write('No sound on Twitch');
  await send();
  // One attempt and one ticket: the late arrival was recognized although the draft has changed
  // since. The changed text was not sent, so it has to remain as a draft that can be edited.
  expect([held.length, kept.length]).toEqual([1, 1]);
  expect(drafts.getState().written[NEW_TICKET]).toMatchObject({ message: 'No sound on Twitch', isBusy: false });
});

test('a ticket that was on its way when the page died is not sent again', async () => {
  const storage = storageOfPage();
  const first = launch({}, storage);
  const { create } = first.host;
  // Stores the ticket but leaves the answer open for good, as for a page that dies while waiting.
  first.host.create = async (ticket) => {
    await create?.(ticket);
    return new Promise(() => {});
  };
  first.write('No sound');
  // Not awaited, because this sending does not end. The one millisecond after it lets the work get
  // as far as `create`.
  void first.actions.sendTicket();
  await vi.advanceTimersByTimeAsync(1);
  // The new page reads the list of the first host but has its own `create`. The counts 1 and 0
  // show that it found the ticket there and added none.
  const next = launch({ mine: first.host.mine }, storage);
  expect([await next.send(), first.kept.length, next.kept.length]).toEqual(['sent', 1, 0]);
});

test('a name that the service refuses can be corrected', async () => {
  const names: unknown[] = [];
  const { write, send, actions } = launch({
    create: async ({ fullName }) => {
      // Recorded before the answer is chosen, so the first call sees a length of 1 and is refused,
      // and the second sees 2 and succeeds.
      names.push(fullName);
      return names.length > 1
        ? { ok: true, reference: 'VN-1' }
        : { ok: false, status: 400, message: 'Enter your full name.' };
    },
  });
  write('No sound');
  // Typed before any refusal, so it is not used: the first attempt carries the name of the
  // account. Only the name entered after the refusal is sent.
  actions.changeTicketForm({ fullName: 'Somebody Else' });
  await send();
  actions.changeTicketForm({ fullName: 'Inés Falk Ruiz' });
  await send();
  expect(names).toEqual(['Inés Falk', 'Inés Falk Ruiz']);
});

test('a refusal is shown with the draft, which outlives the dialog', async () => {
  const { host, write, send, actions, drafts, store } = launch();
  host.create = async () => ({ ok: false, status: 400, message: 'You have 3 open tickets.' });
  actions.openSupport();
  actions.addScreenshots(NEW_TICKET, [new File(['a'], 'a.png', { type: 'image/png' })]);
  write('No sound');
  actions.closeSupport();
  // The dialog was closed before sending, so the refusal has to be announced as news, whose view
  // leads back to the form. Text and screenshot are still in the draft.
  expect(await send()).toBe('You have 3 open tickets.');
  expect(store.getState().news?.view).toEqual({ name: 'new' });
  expect(drafts.getState().written[NEW_TICKET]).toMatchObject({ message: 'No sound', shots: [{ id: 'shot-1' }] });
});

test('a reply that arrived without an answer is not sent twice', async () => {
  const replies: object[] = [];
  const ticket = () => ({ id: 'a1', replies: [...replies] });
  // The reply is added to the ticket, but the answer says that the server could not be reached.
  // `get` returns a fresh copy of the replies, where support can find it.
  const reply = vi.fn<Host['reply']>(async ({ message }) => {
    replies.push({ id: `r${replies.length}`, from: 'user', body: message });
    return SILENCE;
  });
  const { actions, store, drafts } = launch({ reply, get: async () => ({ ok: true, ticket: ticket() }) });
  actions.openSupportView({ name: 'ticket', ticketId: 'a1' });
  await vi.advanceTimersByTimeAsync(1);
  for (const _time of ['first', 'second']) {
    actions.changeDraft('a1', 'It is muted');
    // Read anew in each round, so the second sending starts from the ticket as the first one left
    // it.
    const shown = store.getState().ticket;
    if (shown) await actions.sendReply(shown);
  }
  // The same text, sent again on purpose, is a new reply.
  expect([reply.mock.calls.length, store.getState().ticket?.replies.length]).toEqual([2, 2]);
  expect(drafts.getState().written).toEqual({});
});

test('a reply to a closed ticket starts a new ticket, but never replaces a draft of one', () => {
  const { actions, drafts } = launch();
  const written = () => drafts.getState().written[NEW_TICKET];
  const screenshot = new File(['a'], 'a.png', { type: 'image/png' });
  actions.changeDraft('a1', 'It is not');
  actions.addScreenshots(NEW_TICKET, [screenshot]);
  // The draft has no text yet, but its screenshot is enough to protect it, so the message is not
  // moved.
  actions.continueInNewTicket('a1');
  expect(written()).toMatchObject({ message: '', shots: [{ file: screenshot }] });
  actions.removeScreenshot(NEW_TICKET, written()?.shots[0]?.id ?? '');
  actions.continueInNewTicket('a1');
  // With the screenshot gone the draft counts as empty, and the text written for the closed ticket
  // moves over.
  expect(written()).toMatchObject({ message: 'It is not', shots: [] });
});

test('only the answer to the latest request for the list counts', async () => {
  const answers: ((ids: string[]) => void)[] = [];
  const { actions, store } = launch({
    mine: () =>
      new Promise((resolve) => {
        // Collects the means to answer each request, so the test can choose the order.
        answers.push((ids) => resolve({ ok: true, tickets: ids.map((id) => ({ id, state: 'answered' })) }));
      }),
  });
  void actions.refreshTickets();
  // Answers the later request first, with an empty list. The earlier answer with 'a1' then comes
  // too late and must not bring its ticket back.
  answers[1]?.([]);
  answers[0]?.(['a1']);
  await vi.advanceTimersByTimeAsync(1);
  expect(store.getState().tickets).toEqual([]);
});

// Each reply is reported in one place. If the desktop declines or its promise rejects, the news in
// the corner takes over; if it shows the notification, there is no news.
test.each([
  { name: 'the desktop shows it', notifyReply: async () => ({ ok: true }), isInCorner: false },
  { name: 'the desktop shows no notifications', notifyReply: async () => ({ ok: false }), isInCorner: true },
  { name: 'nobody answers', notifyReply: () => Promise.reject(new Error('gone')), isInCorner: true },
])('a reply is reported once: $name', async ({ notifyReply, isInCorner }) => {
  const { hear, store } = launch({ notifyReply });
  // The author's name is empty, so the expected text names the team instead.
  hear({ ticketId: 'a1', reference: 'VN-1', authorName: '' });
  await vi.advanceTimersByTimeAsync(1);
  const news = { title: 'New reply on ticket VN-1', text: 'VarNelo team answered.' };
  expect(store.getState().news).toEqual(isInCorner ? expect.objectContaining(news) : undefined);
});
