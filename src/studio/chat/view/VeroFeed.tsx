import { MessageSquare } from 'lucide-react';
import { memo, useEffect, useRef } from 'react';
import { EmptyState } from '../../../ui';
import { moveFocusByKey } from '../../../ui/page/rovingFocus';
import { useStudio } from '../../runtime';
import { chatItemKey } from '../chatItem';
import { isHidden } from '../hidden';
import { ChatMessageRow } from './ChatMessageRow';
import { MessageKeys, type MessageKeysProps } from './MessageKeys';
import { NewerMessages } from './NewerMessages';
import { useHeldMessages } from './useHeldMessages';

/**
 * The list stands still for this long after the pointer or the focus has moved on it, so that a press hits the right
 * message.
 */
const STILL_MS = 3000;
/** More rows than any window shows. In a busy chat, further rows would cost a lot and never be seen. */
const FOLLOWED = 50;

const everything = () => true;

const VeroMessage = memo((props: MessageKeysProps) => (
  <ChatMessageRow message={props.message}>
    <MessageKeys {...props} />
  </ChatMessageRow>
));

type VeroFeedProps = {
  emptyText: string;
  canReply: boolean;
  /** Must stay the same function, or each message draws every row again. */
  onReply: (name: string) => void;
};

/** What viewers write, the newest message at the top. */
export const VeroFeed = ({ emptyText, canReply, onReply }: VeroFeedProps) => {
  const hidden = useStudio((state) => state.chatHidden);
  const feed = useRef<HTMLDivElement>(null);
  const { messages, missed, isScrolled, hold, letGo, rest, onScroll } = useHeldMessages(feed, everything);
  const untilRest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(untilRest.current), []);

  const restUnlessUsed = () => {
    if (!feed.current?.querySelector('button:focus')) rest();
  };
  const standStill = () => {
    hold();
    clearTimeout(untilRest.current);
    untilRest.current = setTimeout(() => {
      untilRest.current = undefined;
      restUnlessUsed();
    }, STILL_MS);
  };

  return (
    <div
      ref={feed}
      className="panel__body chat scroll"
      role="log"
      aria-label="Vero chat messages"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys lead from here to the keys in the rows.
      tabIndex={0}
      onKeyDown={(event) => moveFocusByKey(event, '.said__actions > button')}
      onPointerMove={standStill}
      onFocus={standStill}
      onBlur={standStill}
      onScroll={() => {
        onScroll();
        if (untilRest.current === undefined) restUnlessUsed();
      }}
    >
      <NewerMessages missed={missed} list={feed} letGo={letGo} />
      {messages.length > 0 ? (
        <ol>
          {messages.slice(0, isScrolled ? undefined : FOLLOWED).map((message) => (
            <VeroMessage
              key={chatItemKey(message)}
              message={message}
              isGone={isHidden(hidden, message)}
              canReply={canReply}
              onReply={onReply}
            />
          ))}
        </ol>
      ) : (
        <EmptyState icon={MessageSquare} title="No messages yet" text={emptyText} />
      )}
    </div>
  );
};
