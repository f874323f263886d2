import type { ReactNode } from 'react';
import { Icon, type IconDrawing } from '../pictures/Icon';

type EmptyStateProps = {
  icon?: IconDrawing;
  title?: ReactNode;
  text?: ReactNode;
  /** Something is wrong, not just empty. */
  isAlert?: boolean;
  /** One button, or two in a `ButtonPair`. */
  children?: ReactNode;
};

/** Fills an empty place: says what belongs here and how to add it. */
export const EmptyState = ({ icon, title, text, isAlert = false, children }: EmptyStateProps) => (
  <div className="empty" data-tally={isAlert ? 'alert' : undefined} role={isAlert ? 'alert' : undefined}>
    {icon && <Icon of={icon} size="xl" />}
    {title && <p>{title}</p>}
    {text && <p className="note">{text}</p>}
    {children}
  </div>
);

export const ButtonPair = ({ children }: { children: ReactNode }) => <span className="pair">{children}</span>;
