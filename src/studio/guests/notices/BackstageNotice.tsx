/*
 * Shows the operator the newest backstage message, with a field for a reply. The outer component
 * takes the news from the store and remembers the id that was closed last. The inner one holds the
 * draft, and a reply that went out closes the notice just as the dismiss button does.
 */
import { MessageSquare } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { BackstageMessage } from '../../../../bridge/guests/production';
import { useStore } from '../../../store';
import { Button, PassingNotice, TextField } from '../../../ui';
import { useGuests } from '../createGuests';
import { wordsOf } from '../productionCalls';

const LONGEST_REPLY = 500;

const Message = ({ message, onDismiss }: { message: BackstageMessage; onDismiss: () => void }) => {
  const { sendBackstageMessage } = useGuests().actions;
  const [reply, setReply] = useState('');
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState('');

  const send = async (event: FormEvent) => {
    event.preventDefault();
    // A reply of blanks is not sent, and a second submit while the first is under way is dropped,
    // so that one reply does not go out twice.
    if (!reply.trim() || isSending) return;
    setSending(true);
    setError('');
    try {
      await sendBackstageMessage(reply);
      setReply('');
      onDismiss();
    } catch (failure) {
      setError(wordsOf(failure, 'Unable to send the backstage message.'));
    }
    // Reached after success and failure alike. The same component may go on to show the next
    // message, where a flag left on would block every reply.
    setSending(false);
  };

  return (
    <PassingNotice
      newsId={message.id}
      icon={MessageSquare}
      title="Backstage message"
      text={
        <span className="notice__words">
          <bdi>{message.sender.name || 'Guest'}</bdi>: <bdi>{message.body}</bdi>
        </span>
      }
      onDismiss={onDismiss}
    >
      <form className="guest-reply" onSubmit={send}>
        <TextField
          label="Reply backstage"
          hideLabel
          placeholder="Reply backstage"
          autoComplete="off"
          maxLength={LONGEST_REPLY}
          value={reply}
          onChange={setReply}
        />
        <Button type="submit" disabled={!reply.trim()} isBusy={isSending}>
          Reply
        </Button>
      </form>
      {error && (
        <p className="guest-error" role="alert">
          {error}
        </p>
      )}
    </PassingNotice>
  );
};

/** Shows the latest backstage message. `isAlone`: another Studio window, which opens long after most of them. */
export const BackstageNotice = ({ isAlone }: { isAlone: boolean }) => {
  const message = useStore(useGuests().backstage, ({ news }) => news);
  // Read at the first render only: a window of its own counts the message already there as closed,
  // and shows the next one with another id.
  const [closedId, setClosedId] = useState(isAlone ? message?.id : '');
  if (!message || message.id === closedId) return null;
  // No `key`: the next message must not replace the field while the operator is typing a reply.
  return <Message message={message} onDismiss={() => setClosedId(message.id)} />;
};
