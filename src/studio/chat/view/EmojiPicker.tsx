/*
 * Offers a fixed set of emoji in a popover and hands the pressed one to `onSelect`; the text and
 * the focus are the caller's business.
 */
import { Smile } from 'lucide-react';
import { IconButton, usePopover } from '../../../ui';

/**
 * Each emoji is also its button's React key, so none may occur twice.
 */
const QUICK_EMOJI = ['😀', '😂', '😍', '🔥', '👏', '❤️', '👍', '🎉', '🤩', '🙌', '💯', '😮'];

export const EmojiPicker = ({ disabled, onSelect }: { disabled: boolean; onSelect: (emoji: string) => void }) => {
  // The emoji get `disabled` as well as the key that opens them, since the popover may already be
  // open when the line locks.
  const { buttonProps, popover } = usePopover(
    'Emoji',
    (close) =>
      QUICK_EMOJI.map((emoji) => (
        <button
          key={emoji}
          type="button"
          className="icon-btn icon-btn--l"
          aria-label={`Add ${emoji}`}
          disabled={disabled}
          onClick={() => {
            onSelect(emoji);
            close();
          }}
        >
          {emoji}
        </button>
      )),
    'emoji',
  );
  return (
    <>
      <IconButton icon={Smile} size="l" label="Add emoji" disabled={disabled} {...buttonProps} />
      {popover}
    </>
  );
};
