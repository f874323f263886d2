import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Tally } from './classes';
import { Icon, type IconDrawing } from './Icon';
import { IconButton } from './IconButton';

type NoticeProps = {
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

export const Notice = ({ icon, title, text, tally, isUrgent, onDismiss, children }: NoticeProps) => (
  <div className="notice" data-tally={tally} role={isUrgent ? 'alert' : 'status'}>
    <Icon of={icon} />
    <div className="notice__text">
      <p className="notice__title">{title}</p>
      {text && <p className="note">{text}</p>}
      {children && <div className="notice__keys">{children}</div>}
    </div>
    {onDismiss && <IconButton icon={X} label="Dismiss notification" onClick={onDismiss} />}
  </div>
);

/**
 * Notices stack in the lower right corner: never over a picture or TAKE.
 * It stays in the page while it is empty, or assistive technology would miss the first notice.
 */
export const NoticeStack = ({ children }: { children: ReactNode }) => (
  <section className="notices" aria-label="Notifications" aria-live="polite">
    {children}
  </section>
);
