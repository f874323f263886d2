/*
 * Shows the chat as a whole page, with a filter for each platform, the list of messages, a reply
 * line and a section for the connection and local blocks. `useHeldMessages` decides whether the
 * page sees the live messages or a frozen copy, and the filter buttons, their counts and the rows
 * are derived from that one list on each render. Reply in a row addresses the shared draft and
 * moves the focus to the reply line. What is hidden or blocked comes from the Studio's state.
 */
import { useRef, useState } from 'react';
import { Button, Facts, PageSection, Row, SurfacePage } from '../../../ui';
import { moveFocusByKey } from '../../../ui/page/rovingFocus';
import type { ChatItem } from '../../program';
import { useStudio } from '../../runtime';
import { chatItemKey } from '../chatItem';
import { useChat } from '../createChat';
import { isHidden } from '../hidden';
import { ChatMessageRow } from './ChatMessageRow';
import { ComposeLine } from './ComposeLine';
import { MessageKeys } from './MessageKeys';
import { NewerMessages } from './NewerMessages';
import { useDraft } from './useDraft';
import { useHeldMessages } from './useHeldMessages';

/**
 * Serves as the filter's value as well as its label, so both the comparison below and the button
 * depend on it.
 */
const ALL = 'All platforms';
/**
 * Applied after the filter, so a quiet platform can fill its rows even when another one crowds the
 * list.
 */
const SHOWN = 50;

/**
 * Changes the first letter and leaves the rest: 'abc' becomes 'Abc'. An empty name stays empty and
 * does not fail.
 */
const platformOf = ({ platformName }: ChatItem): string => platformName.charAt(0).toUpperCase() + platformName.slice(1);

/**
 * The missing broadcast is named first, even if this Studio could not post on air either.
 */
const placeholderOf = (isVero: boolean, canPost: boolean): string => {
  if (!isVero) return 'Start a broadcast to reply';
  return canPost ? 'Reply as VarNelo…' : 'You can read chat here, but not write';
};

// Hearts come by the dozen, and would push out the messages.
const isMessage = ({ type }: ChatItem): boolean => type !== 'reaction';

/**
 * The newest messages of one platform or of all, with keys to reply and to hide. The list does not move while the
 * pointer is on it or it has the focus. Otherwise a press could hit the wrong message. Tab stops once in it, and the
 * arrow keys lead from key to key.
 */
export const CommunityChat = () => {
  const { actions, canPost } = useChat();
  const isVero = useStudio((state) => state.isVero);
  const connection = useStudio((state) => state.chatSocketStatus);
  const hidden = useStudio((state) => state.chatHidden);
  const [filter, setFilter] = useState(ALL);
  // The chat panel uses the same key, so both views ask for the draft of one room.
  const draft = useDraft('viewers', actions.sendChatMessage);
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLOListElement>(null);
  // Reactions are filtered out in here, so they appear neither in the rows nor in the counts nor
  // in `missed`.
  const { messages, missed, hold, letGo, rest, onScroll } = useHeldMessages(list, isMessage);

  // Counts the whole list and not just the rows that are drawn. A Map keeps the order of
  // insertion, so the buttons stand in the order in which the platforms first occur in the list.
  const counts = new Map<string, number>();
  for (const message of messages) counts.set(platformOf(message), (counts.get(platformOf(message)) ?? 0) + 1);
  // With 120 messages, 70 of them from the chosen platform, its button says 70 and the list draws
  // the first 50 of those.
  const shown = messages.filter((message) => filter === ALL || platformOf(message) === filter).slice(0, SHOWN);
  const canReply = isVero && canPost;

  return (
    <SurfacePage>
      <div className="community">
        <div className="seg community__filters">
          {[ALL, ...counts.keys()].map((platform) => (
            <button key={platform} type="button" aria-pressed={filter === platform} onClick={() => setFilter(platform)}>
              {platform === ALL ? ALL : `${platform}\u00a0\u00a0${counts.get(platform)}`}
            </button>
          ))}
          {shown.length === 0 && (
            <span className="note">{isVero ? 'No messages yet' : 'Chat starts when you go live'}</span>
          )}
        </div>
        <ol
          ref={list}
          className="community__feed scroll"
          aria-label="Messages"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys lead from here to the keys in the rows.
          tabIndex={0}
          onKeyDown={(event) => moveFocusByKey(event, '.said__actions > button')}
          onScroll={onScroll}
          onPointerMove={hold}
          onPointerLeave={rest}
          onFocus={hold}
          onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && rest()}
        >
          <NewerMessages missed={missed} list={list} letGo={letGo} />
          {shown.map((message) => (
            <ChatMessageRow key={chatItemKey(message)} message={message}>
              <MessageKeys
                message={message}
                isGone={isHidden(hidden, message)}
                canReply={canReply}
                onReply={(name) => {
                  // The focus then leaves the list, whose `onBlur` calls `rest`. That releases the
                  // frozen messages unless the reader has scrolled down.
                  draft.address(name);
                  field.current?.focus();
                }}
              />
            </ChatMessageRow>
          ))}
        </ol>
        <ComposeLine
          label="Reply"
          sendLabel="Send"
          placeholder={placeholderOf(isVero, canPost)}
          canWrite={canReply}
          draft={draft}
          field={field}
        />
      </div>
      <PageSection title="Chat tools">
        <Facts facts={{ Connection: connection, 'Hidden by you': hidden.messages.length + hidden.senders.length }} />
        {hidden.senders.length > 0 && (
          <ul aria-label="Blocked senders">
            {hidden.senders.map((name) => (
              <Row key={name} name={<bdi>{name}</bdi>} more="Blocked locally">
                <Button size="s" onClick={() => actions.unblockSender(name)}>
                  Unblock
                </Button>
              </Row>
            ))}
          </ul>
        )}
      </PageSection>
    </SurfacePage>
  );
};
