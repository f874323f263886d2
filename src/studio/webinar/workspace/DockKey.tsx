import type { ComponentProps, ReactNode } from 'react';
import { Badge, Icon, type IconDrawing } from '../../../ui';

const MOST_SHOWN = 99;
export const shownCount = (count: number): string | number => (count > MOST_SHOWN ? `${MOST_SHOWN}+` : count);

type DockKeyProps = ComponentProps<'button'> & {
  icon: IconDrawing;
  /** In place of the icon, while there is something to read. */
  figure?: ReactNode;
  count?: number;
  /** Lit in ivory: muted, off, or recording. */
  isLit?: boolean;
  children: ReactNode;
};

/** A key of the dock: what it does, and how many wait behind it. */
export const DockKey = ({ icon, figure, count = 0, isLit = false, children, ...rest }: DockKeyProps) => (
  <button type="button" {...rest} className="dock-key" data-lit={isLit || undefined}>
    {figure || <Icon of={icon} size="l" />}
    <span>{children}</span>
    {count > 0 && <Badge tally="next">{shownCount(count)}</Badge>}
  </button>
);
