/*
 * Runs the support dialog: it keeps a store with the current view, the ticket list and the open
 * ticket, and offers the actions that change them. Operator actions and desktop events choose a
 * view through show, then ask the service through calls, and the answers are patched into the
 * store. Two counters, newestList and newestTicket, drop answers that a later request or a change
 * of view has overtaken. Drafts live in a store of their own, shared with sending, under the
 * ticket id or NEW_TICKET. The subscriptions made at creation last until dispose.
 */
import type { TicketReply } from '../../../bridge/guests/roomEvents';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { StudioRuntime } from '../../config/studioRuntime';
import { accountEventHub } from '../../features/auth/session/accountEvents';
import { createStore, patch, type Store } from '../../store';
import { createArea, type StudioState } from '../runtime';
import { createDrafts, type DraftStorage, NEW_TICKET, type TicketForm } from './drafts';
import { createTicketSending } from './sendingTickets';
import { createTicketCalls } from './ticketCalls';
import type { SupportTicketDetail, SupportTicketSummary } from './ticketRecords';

export type SupportView = { name: 'list' | 'new' } | { name: 'ticket'; ticketId: string };

export type SupportState = {
  /** Undefined while the dialog is closed. */
  view: SupportView | undefined;
  /** The dialog was just opened. If there are no tickets yet, it goes straight to the form. */
  isFirstEntry: boolean;
  tickets: readonly SupportTicketSummary[] | undefined;
  openCount: number;
  maxOpen: number;
  isLoading: boolean;
  listError: string;
  ticket: SupportTicketDetail | undefined;
  ticketError: string;
  /** The operator has the most open tickets allowed, and cannot write another one. */
  isAtLimit: boolean;
  /** The number of the ticket that was just sent. */
  sentReference: string | undefined;
  /** A notice for the corner of the Studio, if the desktop shows no notifications. */
  news: { title: string; text: string; view: SupportView } | undefined;
};

/**
 * The starting state only. Closing goes through show, which leaves tickets, openCount and news as
 * they are, so the list is still there when the dialog opens again.
 */
const CLOSED: SupportState = {
  view: undefined,
  isFirstEntry: false,
  tickets: undefined,
  openCount: 0,
  maxOpen: 3,
  isLoading: false,
  listError: '',
  ticket: undefined,
  ticketError: '',
  isAtLimit: false,
  sentReference: undefined,
  news: undefined,
};

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'contactTickets' | 'roomEvents'>;
  runtime: StudioRuntime;
  token: () => string;
  onTokenRefused: () => void;
  page: Window;
  storage: DraftStorage;
};

/** The operator's conversations with the support team. */
export const createSupport = ({ store: studio, bridge, token, ...given }: Given) => {
  const store = createStore(CLOSED);
  const drafts = createDrafts(given.storage);
  const host = bridge.contactTickets;
  const calls = createTicketCalls({ host, token, onTokenRefused: given.onTokenRefused });
  let newestList = 0;
  let newestTicket = 0;

  // Tells whether the draft with this key is on screen. With the list or a closed dialog it is
  // false for every key, which lets failures and replies go to news instead.
  const isShown = (key: string): boolean => {
    const { view } = store.getState();
    return view?.name === 'ticket' ? view.ticketId === key : view?.name === 'new' && key === NEW_TICKET;
  };

  /** Uses only the answer to the latest request: an older answer may arrive after it. */
  const refreshTickets = async (): Promise<void> => {
    // With two calls under way, the first holds 1 and newestList is 2, so its answer is dropped
    // and isLoading stays true until the second one ends.
    const own = ++newestList;
    patch(store, { isLoading: true });
    const answer = await calls.list();
    if (own !== newestList) return;
    if (!answer.ok) return patch(store, { isLoading: false, listError: answer.message });
    const { ok: _ok, ...list } = answer;
    // Read before the patch below clears isFirstEntry. A failed list has returned above with the
    // flag still set, so a later successful load can still lead to the form.
    const { view, isFirstEntry } = store.getState();
    patch(store, { ...list, isLoading: false, listError: '', isFirstEntry: false });
    if (isFirstEntry && view?.name === 'list' && list.tickets.length === 0) startTicket();
  };

  const showTicket = (ticket: SupportTicketDetail) => {
    // The operator may have left this ticket in the meantime.
    if (isShown(ticket.id)) patch(store, { ticket, ticketError: '' });
    void refreshTickets();
  };
  const loadTicket = async (ticketId: string): Promise<void> => {
    const own = ++newestTicket;
    const answer = await calls.get(ticketId);
    if (own !== newestTicket) return;
    if (answer.ok) showTicket(answer.ticket);
    else patch(store, { ticketError: answer.message });
  };

  const show = (view: SupportView | undefined) => {
    // Makes an answer to loadTicket that is still on its way stale, so its ticketError cannot land
    // in the view that follows.
    newestTicket++;
    patch(store, { view, ticket: undefined, ticketError: '', isAtLimit: false, sentReference: undefined });
  };
  const openTicket = (ticketId: string) => {
    if (!ticketId) return;
    if (!isShown(ticketId)) show({ name: 'ticket', ticketId });
    void loadTicket(ticketId);
  };
  const startTicket = async (): Promise<void> => {
    // Kept as an object for the check after the wait: leaving the form and coming back sets
    // another object, so the older answer no longer counts.
    const view = { name: 'new' } as const;
    show(view);
    const answer = await calls.list();
    // Read after the wait, since sending may have begun meanwhile. An unanswered attempt may
    // itself be among the open tickets, so 3 of 3 must not block another try; without one, 3 of 3
    // sets isAtLimit and 2 of 3 does not.
    const { isBusy, unanswered } = drafts.read(NEW_TICKET);
    if (!answer.ok || isBusy || unanswered || store.getState().view !== view) return;
    patch(store, { openCount: answer.openCount, isAtLimit: answer.openCount >= answer.maxOpen });
  };
  const openView = (view: SupportView) => {
    patch(store, { news: undefined });
    if (view.name === 'ticket') openTicket(view.ticketId);
    else if (view.name === 'new') void startTicket();
    else {
      show(view);
      void refreshTickets();
    }
  };

  const sending = createTicketSending({
    calls,
    drafts,
    state: studio.getState,
    runtime: given.runtime,
    page: given.page,
    onSent: (sentReference) => {
      if (isShown(NEW_TICKET)) patch(store, { sentReference });
      void refreshTickets();
    },
    onTicket: showTicket,
    // The reason is already in the draft's error, so a shown draft needs no news. If the ticket
    // turned out to be closed, loading it again brings its new state on screen.
    onFailed: (key, { message, closed }) => {
      if (closed && isShown(key)) void loadTicket(key);
      if (isShown(key)) return;
      const view: SupportView = key === NEW_TICKET ? { name: 'new' } : { name: 'ticket', ticketId: key };
      patch(store, { news: { title: 'Your message to support was not sent', text: message, view } });
    },
  });
  const closeTicket = async (ticketId: string): Promise<void> => {
    // While isBusy is set, sendReply returns at once, so no reply starts during closing. The
    // draft's message stays, whatever the answer is.
    drafts.change(ticketId, { isBusy: true, error: '' });
    const answer = await calls.close(ticketId);
    drafts.change(ticketId, { isBusy: false, error: answer.ok ? '' : answer.message });
    if (answer.ok) showTicket(answer.ticket);
    else if (answer.closed && isShown(ticketId)) void loadTicket(ticketId);
  };

  const hearReply = async (reply: TicketReply): Promise<void> => {
    const { ticketId, reference, authorName } = reply;
    if (!ticketId) return;
    if (isShown(ticketId)) void loadTicket(ticketId);
    else void refreshTickets();
    // A missing method, a rejection and an answer without ok all fall back to the notice in the
    // Studio. The ticket is checked again because the operator may have opened it during the wait.
    const told = await host?.notifyReply?.(reply).catch(() => undefined);
    if (told?.ok || isShown(ticketId)) return;
    const title = reference ? `New reply on ticket ${reference}` : 'New reply on your ticket';
    const text = `${authorName || 'VarNelo team'} answered.`;
    patch(store, { news: { title, text, view: { name: 'ticket', ticketId } } });
  };

  const endings = [
    bridge.roomEvents?.onTicketReply?.((reply) => void hearReply(reply)),
    host?.onOpenTicket?.(({ ticketId }) => openTicket(ticketId)),
    // Replies that came while the connection was down were not reported, so load the list again.
    accountEventHub.listen(token(), (kind) => {
      if (kind === 'all') void refreshTickets();
    }),
    drafts.dispose,
  ];
  if (token()) void refreshTickets();

  return {
    store,
    drafts: drafts.store,
    actions: {
      openSupport: () => {
        patch(store, { isFirstEntry: true });
        openView({ name: 'list' });
      },
      openSupportView: openView,
      closeSupport: () => {
        show(undefined);
        void refreshTickets();
      },
      refreshTickets,
      dismissSupportNews: () => patch(store, { news: undefined }),
      changeDraft: (key: string, message: string) => drafts.change(key, { message, error: '' }),
      changeTicketForm: (fields: Partial<TicketForm>) => {
        drafts.changeForm(fields);
        drafts.change(NEW_TICKET, { error: '' });
      },
      addScreenshots: drafts.addScreenshots,
      removeScreenshot: drafts.removeScreenshot,
      sendTicket: sending.sendTicket,
      sendReply: sending.sendReply,
      closeTicket,
      /** Moves a reply that a closed ticket refused into a new ticket. */
      continueInNewTicket: (ticketId: string) => {
        // If the reply is empty or a new ticket was already begun, nothing moves and the form
        // opens with what it has.
        drafts.moveToNewTicket(ticketId);
        openView({ name: 'new' });
      },
    },
    dispose: () => {
      for (const end of endings) end?.();
    },
  };
};
export type Support = ReturnType<typeof createSupport>;
export const useSupport = createArea<Support>('support');
