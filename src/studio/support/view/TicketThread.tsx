/*
 * Shows one ticket as a conversation, with the opening message first, then the replies, and at the
 * foot either a reply box or the way to a new ticket. The ticket comes from the support store,
 * while unsent text, the busy flag and errors come from the draft kept under the ticket's id.
 * Sending and closing are actions of the support object, and the view follows what the stores hold
 * afterwards. canReply alone decides between the open and the closed layout, not the state.
 */
import { Send } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from '../../../store';
import { AppModal, Button, Spinner, TextArea } from '../../../ui';
import { useSupport } from '../createSupport';
import { draftOf } from '../drafts';
import type { SupportTicketDetail, TicketReply } from '../ticketRecords';
import { LONGEST_MESSAGE, SHORTEST_REPLY } from '../ticketRules';
import { authorOf, formatTicketDate, ticketClosedNotice, ticketHeadLine } from '../ticketTexts';
import { type OnPreview, ScreenshotPicker, TicketAttachmentThumbs } from './Screenshots';

/**
 * What the opening message and a reply have in common, so that Words can draw both.
 */
type Said = Pick<TicketReply, 'from' | 'authorName' | 'body' | 'createdAt' | 'attachments'>;

/**
 * The bdi element isolates the author's name, so a name written from right to left does not
 * reorder the dot and the date next to it.
 */
const Words = ({ said, onPreview }: { said: Said; onPreview: OnPreview }) => (
  <li className="support__said" data-from={said.from}>
    <p className="note">
      <bdi>{authorOf(said)}</bdi> · {formatTicketDate(said.createdAt, { hasYear: false })}
    </p>
    <p className="support__words">{said.body}</p>
    <TicketAttachmentThumbs addresses={said.attachments} onPreview={onPreview} />
  </li>
);

/**
 * The same ticket id is the key for the text and for the ScreenshotPicker, so both end up in one
 * draft. A different key here would part the pictures from their reply.
 */
const ReplyBox = ({ ticket, onPreview }: { ticket: SupportTicketDetail; onPreview: OnPreview }) => {
  const { drafts, actions } = useSupport();
  // The counter shows the full length, which is what maxLength limits, while the Send button looks
  // at the trimmed one: two blanks read 2/1000 but leave it disabled, and "ok" enables it.
  const { message, isBusy, error } = useStore(drafts, draftOf(ticket.id));
  return (
    <footer className="dialog__foot support__reply">
      <TextArea
        label="Reply"
        hideLabel
        placeholder="Write a reply"
        maxLength={LONGEST_MESSAGE}
        disabled={isBusy}
        value={message}
        onChange={(typed) => actions.changeDraft(ticket.id, typed)}
      />
      {error && (
        <p className="field__error" role="alert">
          {error}
        </p>
      )}
      <div className="support__keys">
        <ScreenshotPicker draftKey={ticket.id} onPreview={onPreview} />
        <span className="note">
          {message.length}/{LONGEST_MESSAGE}
        </span>
        <Button
          kind="main"
          icon={Send}
          disabled={message.trim().length < SHORTEST_REPLY}
          isBusy={isBusy}
          onClick={() => actions.sendReply(ticket)}
        >
          {isBusy ? 'Sending…' : 'Send'}
        </Button>
      </div>
    </footer>
  );
};

const ClosedFoot = ({ ticketId }: { ticketId: string }) => {
  const { drafts, actions } = useSupport();
  // Read from the draft that the reply box uses too, so an error stored there is still shown once
  // the ticket turns out to be closed and this foot takes the box's place.
  const { error } = useStore(drafts, draftOf(ticketId));
  return (
    <footer className="dialog__foot">
      {error && (
        <p className="field__error grow" role="alert">
          {error}
        </p>
      )}
      <Button kind="main" onClick={() => actions.continueInNewTicket(ticketId)}>
        Open a new ticket
      </Button>
    </footer>
  );
};

const Conversation = ({ ticket, onPreview }: { ticket: SupportTicketDetail; onPreview: OnPreview }) => {
  const { drafts, actions } = useSupport();
  // Close ticket is disabled while the draft is busy, so the user cannot start closing the ticket
  // in the middle of sending a reply.
  const { isBusy } = useStore(drafts, draftOf(ticket.id));
  // The button only opens the question; closing starts when it is accepted, because it cannot be
  // undone.
  const [isClosing, setClosing] = useState(false);
  // Marks an empty element below the last message. The effect scrolls to it on mount and when the
  // number of replies changes, so reading the ticket again with the same number leaves the user's
  // place alone.
  const end = useRef<HTMLDivElement>(null);
  const { id, reference, canReply, replies } = ticket;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new reply is at the end.
  useEffect(() => {
    // `void`, because newer browsers return a promise, and an effect may only return its clean-up.
    void end.current?.scrollIntoView({ block: 'end' });
  }, [replies.length]);

  // The opening message is not among the replies, so it is shaped like one: the date and
  // attachments come from the ticket, and the values after the spread set the sender and body.
  // authorName can be '' because authorOf gives "You" for the user.
  return (
    <>
      <div className="support__head">
        <div className="grow">
          <strong className="support__reference">{reference}</strong>
          <p className="note">{ticketHeadLine(ticket)}</p>
        </div>
        {canReply && (
          <Button disabled={isBusy} onClick={() => setClosing(true)}>
            Close ticket
          </Button>
        )}
      </div>
      <div className="dialog__body support__body scroll">
        <ol className="support__thread">
          <Words said={{ ...ticket, from: 'user', authorName: '', body: ticket.message }} onPreview={onPreview} />
          {replies.map((reply) => (
            <Words key={reply.id} said={reply} onPreview={onPreview} />
          ))}
        </ol>
        {!canReply && <p className="note">{ticketClosedNotice(ticket)} Need anything else? Open a new ticket.</p>}
        <div ref={end} />
      </div>
      {canReply ? <ReplyBox ticket={ticket} onPreview={onPreview} /> : <ClosedFoot ticketId={id} />}
      <AppModal
        open={isClosing}
        title="Close ticket"
        text="Close this ticket? It cannot be opened again - for anything else you can open a new one."
        acceptText="Close"
        declineText="Cancel"
        acceptKind="danger"
        onConfirm={() => {
          // The question goes away at once, without waiting for the ticket to be closed. Until the
          // store has a ticket with canReply false, the open layout stays.
          setClosing(false);
          void actions.closeTicket(id);
        }}
        onCancel={() => setClosing(false)}
      />
    </>
  );
};

export const TicketThread = ({ onPreview }: { onPreview: OnPreview }) => {
  const { store } = useSupport();
  const { ticket, ticketError } = useStore(store, (state) => state);
  // A ticket in hand comes before ticketError, so an error does not replace a conversation that
  // can be read. With neither of them the ticket counts as still loading.
  if (ticket) return <Conversation ticket={ticket} onPreview={onPreview} />;
  return (
    <div className="dialog__body support__body">
      {ticketError ? (
        <p className="field__error" role="alert">
          {ticketError}
        </p>
      ) : (
        <p className="support__wait">
          <Spinner /> Loading…
        </p>
      )}
    </div>
  );
};
