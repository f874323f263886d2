import type { ReactNode } from 'react';
import { Icon, type IconDrawing } from '../pictures/Icon';

type EmptyStateProps = {
  icon?: IconDrawing;
  title?: ReactNode;
  text?: ReactNode;
  /** Something is wrong, rather than not there yet. */
  isAlert?: boolean;
  /** The way out: one button, or two in a `ButtonPair`. */
  children?: ReactNode;
};

/** Nothing here yet, or not any more: says what would be here, and how it comes. */
export const EmptyState = ({ icon, title, text, isAlert = false, children }: EmptyStateProps) => (
  <div className="empty" data-tally={isAlert ? 'alert' : undefined} role={isAlert ? 'alert' : undefined}>
    {icon && <Icon of={icon} size="xl" />}
    {title && <p>{title}</p>}
    {text && <p className="note">{text}</p>}
    {children}
  </div>
);

export const ButtonPair = ({ children }: { children: ReactNode }) => <span className="pair">{children}</span>;
