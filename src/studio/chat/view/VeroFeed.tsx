import { ArrowUp, MessageSquare } from 'lucide-react';
import { useRef } from 'react';
import { Button, EmptyState } from '../../../ui';
import { useStudio } from '../../runtime';
import { chatItemKey } from '../chatItem';
import { isHidden } from '../hidden';
import { ChatMessageRow } from './ChatMessageRow';
import { useHeldMessages } from './useHeldMessages';

/** Less than the height of a line. */
const AT_THE_TOP_PX = 8;
/** More rows than any window shows. In a busy chat, further rows would cost a lot and never be seen. */
const FOLLOWED = 50;

/**
 * The newest message is at the top. While the operator has scrolled down, the list is frozen: it holds only the last
 * minutes, and in a busy chat the message they are reading would disappear.
 */
export const VeroFeed = () => {
  const { messages, isHeld, missed, hold, letGo } = useHeldMessages();
  const hidden = useStudio((state) => state.chatHidden);
  const feed = useRef<HTMLDivElement>(null);

  const shown = isHeld ? messages.filter((message) => !isHidden(hidden, message)) : messages.slice(0, FOLLOWED);

  return (
    <div
      ref={feed}
      className="panel__body chat scroll"
      role="log"
      aria-label="Vero chat messages"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
      tabIndex={0}
      onScroll={({ currentTarget: { scrollTop } }) => {
        if (scrollTop <= AT_THE_TOP_PX) letGo();
        else hold();
      }}
    >
      {missed > 0 && (
        <Button
          className="chat__newer"
          size="s"
          icon={ArrowUp}
          onClick={() => feed.current?.scrollTo({ top: 0 })}
        >{`${missed} newer`}</Button>
      )}
      {shown.length > 0 ? (
        <ol>
          {shown.map((message) => (
            <ChatMessageRow key={chatItemKey(message)} message={message} />
          ))}
        </ol>
      ) : (
        <EmptyState
          icon={MessageSquare}
          title="No messages yet"
          text="Messages from active destinations will appear here."
        />
      )}
    </div>
  );
};
