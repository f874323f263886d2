import type { ComponentType, SVGProps } from 'react';
import { classes } from '../classes';

/** An icon of `lucide-react`, or one of our own on the same 24 × 24 grid. */
export type IconDrawing = ComponentType<Pick<SVGProps<SVGSVGElement>, 'className' | 'aria-hidden'>>;

type IconProps = { of: IconDrawing; size?: 'm' | 'l' | 'xl' };

/** Hidden from screen readers, because there is always a word or an accessible name beside it. */
export const Icon = ({ of: Drawing, size = 'm' }: IconProps) => (
  <Drawing className={classes('icon', size !== 'm' && `icon--${size}`)} aria-hidden />
);
