import type { ComponentType, SVGProps } from 'react';
import { classes } from '../classes';

/** A drawing of `lucide-react`, or one of our own on the same grid of 24. */
export type IconDrawing = ComponentType<Pick<SVGProps<SVGSVGElement>, 'className' | 'aria-hidden'>>;

type IconProps = { of: IconDrawing; size?: 'm' | 'l' | 'xl' };

/** An icon only repeats what a word or an accessible name says, so assistive technology never hears it. */
export const Icon = ({ of: Drawing, size = 'm' }: IconProps) => (
  <Drawing className={classes('icon', size !== 'm' && `icon--${size}`)} aria-hidden />
);
