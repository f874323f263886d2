import { Ban, EyeOff, Reply } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import { Button, Facts, IconButton, PageSection, Row, SurfacePage } from '../../../ui';
import type { ChatItem } from '../../program';
import { useStudio } from '../../runtime';
import { chatItemKey } from '../chatItem';
import { useChat } from '../createChat';
import { isHidden } from '../hidden';
import { ChatMessageRow } from './ChatMessageRow';
import { ComposeLine } from './ComposeLine';
import { useDraft } from './useDraft';
import { useHeldMessages } from './useHeldMessages';

const ALL = 'All platforms';
const SHOWN = 5;

const platformOf = ({ platformName }: ChatItem): string => platformName.charAt(0).toUpperCase() + platformName.slice(1);

const placeholderOf = (isVero: boolean, canPost: boolean): string => {
  if (!isVero) return 'Start a broadcast to reply';
  return canPost ? 'Reply as VarNelo…' : 'You can read chat here, but not write';
};

/**
 * The newest messages of one platform or of all, with buttons to reply and to hide. The list does not move while the
 * pointer is on it or a button in it has the focus, and hidden messages keep their place. Otherwise a click could hit
 * the wrong message.
 */
export const CommunityChat = () => {
  const { actions, canPost } = useChat();
  const { messages: heard, hold, letGo } = useHeldMessages();
  const isVero = useStudio((state) => state.isVero);
  const connection = useStudio((state) => state.chatSocketStatus);
  const hidden = useStudio((state) => state.chatHidden);
  const [filter, setFilter] = useState(ALL);
  const draft = useDraft(actions.sendChatMessage);
  const field = useRef<HTMLInputElement>(null);

  // Leave out reactions: hearts come by the dozen, and would push out the messages.
  const messages = heard.filter(({ type }) => type !== 'reaction');
  const counts = new Map<string, number>();
  for (const message of messages) counts.set(platformOf(message), (counts.get(platformOf(message)) ?? 0) + 1);
  const shown = messages.filter((message) => filter === ALL || platformOf(message) === filter).slice(0, SHOWN);
  const canReply = isVero && canPost;

  /** The pressed button disappears, and the focus with it, which causes no blur event. */
  const hide = ({ currentTarget }: MouseEvent, act: () => void) => {
    const list = currentTarget.closest('ol');
    act();
    if (!list?.matches(':hover')) letGo();
  };

  const actionsOf = (message: ChatItem) => {
    const { profileDisplayName: name, isCommentByStreamer } = message;
    if (isHidden(hidden, message)) return <span className="note">Hidden</span>;
    return (
      <span className="said__actions">
        <IconButton
          icon={Reply}
          label="Reply"
          disabled={!canReply}
          onClick={() => {
            draft.setText(`@${name} `);
            field.current?.focus();
          }}
        />
        <IconButton
          icon={EyeOff}
          label={`Hide ${name} locally`}
          onClick={(press) => hide(press, () => actions.hideMessage(message))}
        />
        <IconButton
          icon={Ban}
          label={`Block ${name} locally`}
          data-tip="Hides this sender here until you close Studio. Viewers still see them on the platform."
          disabled={isCommentByStreamer}
          onClick={(press) => hide(press, () => actions.blockSender(name))}
        />
      </span>
    );
  };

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
          className="community__feed"
          onPointerEnter={hold}
          onPointerLeave={letGo}
          onFocus={hold}
          onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && letGo()}
        >
          {shown.map((message) => (
            <ChatMessageRow key={chatItemKey(message)} message={message}>
              {actionsOf(message)}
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
