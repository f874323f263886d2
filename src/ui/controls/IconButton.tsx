import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type IconButtonProps = Omit<ComponentProps<'button'>, 'children' | 'aria-label' | 'aria-pressed'> & {
  icon: IconDrawing;
  /** The accessible name and the tooltip. */
  label: string;
  /** Only for a button that switches something on and off. */
  isOn?: boolean;
  /** Like `isOn`, but for a label that names the next action, such as "Unmute". A screen reader would read "Unmute, pressed". */
  isLit?: boolean;
  size?: 'm' | 'l';
};

export const IconButton = ({ icon, label, isOn, isLit, size = 'm', className, ...rest }: IconButtonProps) => (
  <button
    type="button"
    {...rest}
    className={classes('icon-btn', size === 'l' && 'icon-btn--l', className)}
    aria-label={label}
    aria-pressed={isOn}
    data-lit={isLit || undefined}
  >
    <Icon of={icon} />
  </button>
);
