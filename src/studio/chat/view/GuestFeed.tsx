import { Users } from 'lucide-react';
import { EmptyState } from '../../../ui';
import type { GuestMessage } from '../guestRoom';

/** The newest message is at the top, as in the chat with the viewers. */
export const GuestFeed = ({ messages, readers }: { messages: readonly GuestMessage[]; readers: string }) => (
  <div
    className="panel__body chat scroll"
    role="log"
    aria-label="Guest room messages"
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
    tabIndex={0}
  >
    {messages.length > 0 ? (
      <ol>
        {messages.toReversed().map(({ id, body, sender }) => (
          <li key={id} className="said said--backstage">
            <b>
              <bdi>{sender.name || (sender.role === 'owner' ? 'Host' : 'Guest')}</bdi>
            </b>{' '}
            <bdi>{body}</bdi>
          </li>
        ))}
      </ol>
    ) : (
      <EmptyState icon={Users} title="No backstage messages yet" text={`Only ${readers} can read this room.`} />
    )}
  </div>
);
