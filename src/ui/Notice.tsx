import { X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { Tally } from './classes';
import { Icon, type IconDrawing } from './Icon';
import { IconButton } from './IconButton';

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

/**
 * Notices stack in the lower right corner: never over a picture or TAKE.
 * It stays in the page while it is empty, or assistive technology would miss the first notice.
 */
export const NoticeStack = ({ children }: { children: ReactNode }) => (
  <section className="notices" aria-label="Notifications" aria-live="polite">
    {children}
  </section>
);
