import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type TileProps = ComponentProps<'button'> & {
  icon: IconDrawing;
  /** A number in the corner. */
  number?: number;
  isChosen?: boolean;
};

/** A large button with an icon, for a choice. */
export const Tile = ({ icon, number, isChosen, className, children, ...rest }: TileProps) => (
  <button type="button" {...rest} className={classes('tile', className)} aria-pressed={isChosen}>
    <Icon of={icon} size="l" />
    {number !== undefined && (
      <span className="legend" aria-hidden>
        {number}
      </span>
    )}
    {children}
  </button>
);
