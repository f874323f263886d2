/*
 * Draws the line for writing one message: emoji, text field, send key and the reason why sending
 * failed. It keeps no text of its own. Typing, emoji and submitting all go to the given `draft`,
 * whose `isSending` and `reason` come back as the lock and the alert.
 */
import { SendHorizontal, TriangleAlert } from 'lucide-react';
import { type RefObject, useRef } from 'react';
import { cutText } from '../../../cutText';
import { Icon, IconButton, TextField } from '../../../ui';
import { LONGEST_MESSAGE } from '../sending';
import { EmojiPicker } from './EmojiPicker';
import type { Draft } from './useDraft';

type ComposeLineProps = {
  label: string;
  sendLabel: string;
  placeholder: string;
  canWrite: boolean;
  draft: Draft;
  longest?: number;
  /**
   * Given by a parent that has to move the focus here, as Reply does. Otherwise the line uses a
   * ref of its own.
   */
  field?: RefObject<HTMLInputElement | null>;
};

/**
 * The field for a new message. It is never disabled, only read-only: a disabled field loses the focus, and further
 * typing would trigger the Studio's shortcuts.
 */
export const ComposeLine = ({
  label,
  sendLabel,
  placeholder,
  canWrite,
  draft,
  longest = LONGEST_MESSAGE,
  ...given
}: ComposeLineProps) => {
  const own = useRef<HTMLInputElement>(null);
  const field = given.field ?? own;
  // Locks while a message is under way too, so its text cannot change and it cannot be sent twice.
  const isLocked = !canWrite || draft.isSending;
  return (
    <form
      className="panel__foot compose"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page anew.
        event.preventDefault();
        if (!isLocked) draft.submit();
      }}
    >
      <div className="say">
        <EmojiPicker
          disabled={isLocked}
          onSelect={(emoji) => {
            // `maxLength` limits what is typed, not what code sets, so the text has to be cut
            // here.
            draft.setText(cutText(draft.text + emoji, longest));
            field.current?.focus();
          }}
        />
        <TextField
          ref={field}
          label={label}
          hideLabel
          isQuiet
          placeholder={placeholder}
          autoComplete="off"
          maxLength={longest}
          readOnly={isLocked}
          aria-disabled={!canWrite}
          value={draft.text}
          onChange={draft.setText}
        />
        <IconButton
          type="submit"
          icon={SendHorizontal}
          size="l"
          label={sendLabel}
          disabled={isLocked || !draft.text.trim()}
        />
      </div>
      {draft.reason && (
        <p className="field__error" role="alert">
          <Icon of={TriangleAlert} />
          {draft.reason}
        </p>
      )}
    </form>
  );
};
