/*
 * Lists the user's tickets from the support store and lets them open one, read the list again or
 * start a new one. It does not start the first read itself; it shows whatever tickets, loading
 * flag and error the store holds. The messages depend on those values separately from the rows, so
 * tickets already read stay visible during a refresh or beside an error.
 */
import { useStore } from '../../../store';
import { Button, Chip, Spinner } from '../../../ui';
import { useSupport } from '../createSupport';
import type { SupportTicketSummary } from '../ticketRecords';
import { openTicketsLimit, ticketChip, ticketMetaLine, ticketPreviewLine } from '../ticketTexts';

/**
 * The label replaces the button's content for screen readers, so it repeats the news that the dot
 * shows only by its look. The meta line and the preview follow as the description.
 */
const Ticket = ({ ticket, onOpen }: { ticket: SupportTicketSummary; onOpen: () => void }) => {
  // The chip is lit if a reply is unread or the state is "answered", that is, when it is the
  // user's turn.
  const { reference, unread, state, message } = ticket;
  return (
    <li>
      <button
        type="button"
        className="support__ticket"
        aria-label={`Ticket ${reference}${unread ? ', new reply' : ''}`}
        aria-description={`${ticketMetaLine(ticket)}. ${ticketPreviewLine(message)}`}
        onClick={onOpen}
      >
        <span className="support__ticket-head">
          {unread && <span className="support__dot" />}
          <strong className="grow">{reference}</strong>
          <Chip isLit={unread || state === 'answered'}>{ticketChip(ticket)}</Chip>
        </span>
        <span className="note">{ticketMetaLine(ticket)}</span>
        <span className="support__line">{ticketPreviewLine(message)}</span>
      </button>
    </li>
  );
};

export const TicketList = () => {
  const { store, actions } = useSupport();
  // Undefined tickets mean that none have been read yet, which is different from an empty list.
  const { tickets, isLoading, listError, openCount, maxOpen } = useStore(store, (state) => state);
  // Compares openCount and not the length of the list, which can also hold closed tickets. At the
  // limit only New ticket is disabled; the tickets can still be opened.
  const isAtLimit = openCount >= maxOpen;
  // The first ticket may have been sent just now, so an empty list counts only once it has been read again.
  const isAwaited = !tickets || (tickets.length === 0 && isLoading);
  // An error hides both the spinner and the sentence about having no tickets, so a failed read
  // does not look like an empty account.
  return (
    <>
      <div className="dialog__body support__body scroll">
        <p className="note">
          Your tickets with the VarNelo team and where each one stands. Open one to read our answer and reply, or send a
          new one.
        </p>
        {isAwaited && !listError && (
          <p className="support__wait">
            <Spinner /> Loading…
          </p>
        )}
        {listError && (
          <p className="field__error" role="alert">
            {listError}
          </p>
        )}
        {!isAwaited && !listError && tickets.length === 0 && <p>You have not sent any tickets yet.</p>}
        {isAtLimit && <p>{openTicketsLimit(openCount)}</p>}
        <ul className="support__list">
          {tickets?.map((ticket) => (
            <Ticket
              key={ticket.id}
              ticket={ticket}
              onOpen={() => actions.openSupportView({ name: 'ticket', ticketId: ticket.id })}
            />
          ))}
        </ul>
      </div>
      <footer className="dialog__foot">
        <Button disabled={isLoading} onClick={actions.refreshTickets}>
          Refresh
        </Button>
        <Button kind="main" disabled={isAtLimit} onClick={() => actions.openSupportView({ name: 'new' })}>
          New ticket
        </Button>
      </footer>
    </>
  );
};
