import { Ban, EyeOff, Reply } from 'lucide-react';
import type { MouseEvent } from 'react';
import { IconButton } from '../../../ui';
import type { ChatItem } from '../../program';
import { UNNAMED } from '../chatItem';
import { useChat } from '../createChat';

export type MessageKeysProps = {
  message: ChatItem;
  /** The operator has hidden it since the list was frozen. */
  isGone: boolean;
  canReply: boolean;
  onReply: (name: string) => void;
};

/**
 * Replies to a message, or hides it here and in the picture. There are three in each row, so Tab passes them by, and the
 * arrow keys lead to them. A hidden message keeps its place while its list stands still, or the next press would hit
 * another one.
 */
export const MessageKeys = ({ message, isGone, canReply, onReply }: MessageKeysProps) => {
  const { actions } = useChat();
  const { profileDisplayName: name, isCommentByStreamer, value } = message;
  if (isGone) return <span className="note">Hidden</span>;

  /** The pressed key disappears. Without this, the focus would be lost, and arrow keys would move a source. */
  const hide = ({ currentTarget }: MouseEvent, act: () => void) => {
    currentTarget.closest<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
    act();
  };
  return (
    <span className="said__actions" aria-live="off">
      <IconButton icon={Reply} label="Reply" tabIndex={-1} disabled={!canReply} onClick={() => onReply(name)} />
      <IconButton
        icon={EyeOff}
        label={`Hide ${name} locally`}
        // For those who hear the keys and not the row: which of the sender's messages it is.
        aria-description={value}
        tabIndex={-1}
        onClick={(press) => hide(press, () => actions.hideMessage(message))}
      />
      <IconButton
        icon={Ban}
        label={`Block ${name} locally`}
        tabIndex={-1}
        data-tip={
          name === UNNAMED
            ? 'Nobody knows who wrote this. Hide the message instead.'
            : 'Hides this sender here until you close Studio. Viewers still see them on the platform.'
        }
        disabled={isCommentByStreamer || name === UNNAMED}
        onClick={(press) => hide(press, () => actions.blockSender(name))}
      />
    </span>
  );
};
