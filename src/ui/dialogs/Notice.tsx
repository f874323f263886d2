import { X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useId, useState } from 'react';
import type { Tally } from '../classes';
import { Button } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { Icon, type IconDrawing } from '../pictures/Icon';

type NoticeProps = Omit<ComponentProps<'div'>, 'title' | 'role' | 'className'> & {
  icon: IconDrawing;
  title: ReactNode;
  text?: ReactNode;
  tally?: Tally | undefined;
  /** Assistive technology interrupts what it is saying. */
  isUrgent?: boolean;
  onDismiss?: () => void;
  /** Buttons, or a field and its button. */
  children?: ReactNode;
};

export const Notice = ({ icon, title, text, tally, isUrgent, onDismiss, children, ...rest }: NoticeProps) => (
  <div {...rest} className="notice" data-tally={tally} role={isUrgent ? 'alert' : 'status'}>
    <Icon of={icon} />
    <div className="notice__text">
      <p className="notice__title">{title}</p>
      {text && <p className="note">{text}</p>}
      {children && <div className="notice__keys">{children}</div>}
    </div>
    {onDismiss && <IconButton icon={X} label="Dismiss notification" onClick={onDismiss} />}
  </div>
);

const PASSES_AFTER_MS = 10_000;

type PassingNoticeProps = NoticeProps & {
  onDismiss: () => void;
  /** Of the piece of news, where one notice shows the next one, too: each has its full time. */
  newsId?: string;
};

/** News that closes itself after a while, but never under a hand or the keyboard. */
export const PassingNotice = ({ onDismiss, newsId, ...notice }: PassingNoticeProps) => {
  const [isPointedAt, setPointedAt] = useState(false);
  const [hasFocus, setFocus] = useState(false);
  const dismiss = useEffectEvent(onDismiss);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next piece begins anew.
  useEffect(() => {
    if (isPointedAt || hasFocus) return;
    const timer = setTimeout(() => dismiss(), PASSES_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isPointedAt, hasFocus, newsId]);
  return (
    <Notice
      {...notice}
      onDismiss={onDismiss}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onFocus={() => setFocus(true)}
      onBlur={({ currentTarget, relatedTarget }) => setFocus(currentTarget.contains(relatedTarget))}
    />
  );
};

/** A press that was meant for something else must not answer a stranger. */
const ANSWERS_AFTER_MS = 1000;

type RequestNoticeProps = {
  /** Who asks. */
  mark: ReactNode;
  title: ReactNode;
  text: ReactNode;
  /** Why the last answer has failed. */
  error?: string | undefined;
  declineText: string;
  approveText: string;
  onDecline: () => void;
  onApprove: () => void;
  isSaving?: boolean;
  cannotApprove?: boolean;
  /** Puts the question aside without an answer. */
  aside: { label: string; tip: string; onPress: () => void };
  children?: ReactNode;
};

/**
 * Somebody outside wants an answer. It neither dims the desk nor takes the focus, or whoever may ask could keep the
 * operator from the show. Each question needs a key of its own, so that none is answered in its first moment.
 */
export const RequestNotice = ({ mark, title, text, error, aside, children, ...answers }: RequestNoticeProps) => {
  const { declineText, approveText, onDecline, onApprove, isSaving = false, cannotApprove = false } = answers;
  const [isNew, setNew] = useState(true);
  const id = useId();
  useEffect(() => {
    const timer = setTimeout(() => setNew(false), ANSWERS_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="notice" role="dialog" aria-labelledby={id} data-escape-passive data-tally="next">
      {mark}
      <div className="notice__text">
        <h2 className="notice__title notice__words" id={id}>
          {title}
        </h2>
        <p className="note notice__words">{text}</p>
        {children}
        {error && (
          <p className="field__error" role="alert">
            {error}
          </p>
        )}
        <div className="notice__keys">
          <Button disabled={isNew || isSaving} onClick={onDecline}>
            {declineText}
          </Button>
          <Button kind="main" disabled={isNew || isSaving || cannotApprove} onClick={onApprove}>
            {approveText}
          </Button>
        </div>
      </div>
      <IconButton icon={X} label={aside.label} data-tip={aside.tip} onClick={aside.onPress} />
    </div>
  );
};

/**
 * Notices stack in the lower right corner: never over a picture or TAKE.
 * It stays in the page while it is empty, or assistive technology would miss the first notice.
 */
export const NoticeStack = ({ children }: { children: ReactNode }) => (
  <section className="notices" aria-label="Notifications" aria-live="polite">
    {children}
  </section>
);
