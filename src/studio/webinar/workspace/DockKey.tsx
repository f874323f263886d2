import type { ComponentProps, ReactNode } from 'react';
import { Badge, Icon, type IconDrawing } from '../../../ui';

const MOST_SHOWN = 99;
export const shownCount = (count: number): string | number => (count > MOST_SHOWN ? `${MOST_SHOWN}+` : count);

type DockKeyProps = ComponentProps<'button'> & {
  icon: IconDrawing;
  /** Replaces the icon, for example by a clock. */
  figure?: ReactNode;
  count?: number;
  /** Highlights the key, for example while the microphone is muted. */
  isLit?: boolean;
  children: ReactNode;
};

/** A key of the dock, with a count of what is waiting behind it. */
export const DockKey = ({ icon, figure, count = 0, isLit = false, children, ...rest }: DockKeyProps) => (
  <button type="button" {...rest} className="dock-key" data-lit={isLit || undefined}>
    {figure || <Icon of={icon} size="l" />}
    <span>{children}</span>
    {count > 0 && <Badge tally="next">{shownCount(count)}</Badge>}
  </button>
);
