import { X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { Tally } from '../classes';
import { Button } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { Icon, type IconDrawing } from '../pictures/Icon';

type NoticeProps = Omit<ComponentProps<'div'>, 'title' | 'role' | 'className'> & {
  icon: IconDrawing;
  title: ReactNode;
  text?: ReactNode;
  /** `alert`: trouble. Screen readers read it at once; anything else waits behind the chat. */
  tally?: Tally;
  onDismiss?: () => void;
  /** Buttons, or a field and its button. */
  children?: ReactNode;
};

export const Notice = ({ icon, title, text, tally, onDismiss, children, ...rest }: NoticeProps) => (
  <div {...rest} className="notice" data-tally={tally} role={tally === 'alert' ? 'alert' : 'status'}>
    <Icon of={icon} />
    <div className="notice__text">
      <p className="notice__title">{title}</p>
      {text && <p className="note">{text}</p>}
      {children && <div className="notice__keys">{children}</div>}
    </div>
    {onDismiss && <IconButton icon={X} label="Dismiss notification" onClick={onDismiss} />}
  </div>
);

/** Whether the pointer or the focus is on a notice, which then must not close by itself. Give it the `handlers`. */
export const useAttention = () => {
  const [isPointedAt, setPointedAt] = useState(false);
  const [hasFocus, setFocus] = useState(false);
  const handlers: Pick<NoticeProps, 'onPointerEnter' | 'onPointerLeave' | 'onFocus' | 'onBlur'> = {
    onPointerEnter: () => setPointedAt(true),
    onPointerLeave: () => setPointedAt(false),
    onFocus: () => setFocus(true),
    onBlur: ({ currentTarget, relatedTarget }) => setFocus(currentTarget.contains(relatedTarget)),
  };
  return { isAttended: isPointedAt || hasFocus, handlers };
};

const PASSES_AFTER_MS = 10_000;

type PassingNoticeProps = NoticeProps & {
  onDismiss: () => void;
  /** Identifies the news, if the same notice shows several in turn. Each new one starts the timer again. */
  newsId?: string;
  standsMs?: number;
};

/** Closes by itself after a while, but not while the pointer or the focus is on it. */
export const PassingNotice = ({ onDismiss, newsId, standsMs = PASSES_AFTER_MS, ...notice }: PassingNoticeProps) => {
  const { isAttended, handlers } = useAttention();
  const dismiss = useEffectEvent(onDismiss);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new news starts the timer again.
  useEffect(() => {
    if (isAttended) return;
    const timer = setTimeout(() => dismiss(), standsMs);
    return () => clearTimeout(timer);
  }, [isAttended, newsId, standsMs]);
  return <Notice {...notice} {...handlers} onDismiss={onDismiss} />;
};

/** The buttons are disabled at first, so that a press meant for something else does not answer. */
const ANSWERS_AFTER_MS = 1000;

type RequestNoticeProps = {
  /** The picture of the person who asks. */
  mark: ReactNode;
  title: ReactNode;
  text: ReactNode;
  /** Why the last answer could not be sent. */
  error?: string;
  declineText: string;
  /** What else it does to decline. */
  declineTip?: string;
  approveText: string;
  onDecline: () => void;
  onApprove: () => void;
  isSaving?: boolean;
  cannotApprove?: boolean;
  /** Closes the question without an answer. */
  aside: { label: string; tip: string; onPress: () => void };
  children?: ReactNode;
};

/**
 * A question from somebody outside. It neither dims the page nor takes the focus, so that nobody can disturb the show by
 * asking. Give each question its own `key`, so that its buttons are disabled at first.
 */
export const RequestNotice = ({ mark, title, text, error, aside, children, ...answers }: RequestNoticeProps) => {
  const {
    declineText,
    declineTip,
    approveText,
    onDecline,
    onApprove,
    isSaving = false,
    cannotApprove = false,
  } = answers;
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
          <Button disabled={isNew || isSaving} data-tip={declineTip} onClick={onDecline}>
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
 * Holds the notices in the lower right corner, away from the pictures and TAKE. Keep it in the page while it is empty:
 * otherwise screen readers miss the first notice.
 */
export const NoticeStack = ({ children }: { children: ReactNode }) => {
  const stack = useRef<HTMLElement>(null);
  // The lists that lie below it end above it.
  useEffect(() => {
    const element = stack.current;
    if (!element) return;
    const page = element.ownerDocument.documentElement;
    const observer = new ResizeObserver(() => page.style.setProperty('--notices', `${element.offsetHeight}px`));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return (
    <section ref={stack} className="notices" aria-label="Notifications" aria-live="polite">
      <div className="notices__list">{children}</div>
    </section>
  );
};
