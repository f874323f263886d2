import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type IconButtonProps = Omit<ComponentProps<'button'>, 'children' | 'aria-label' | 'aria-pressed'> & {
  icon: IconDrawing;
  /** Its name for assistive technology, and its tooltip. */
  label: string;
  /** For a button that switches something; left out, it only does something. */
  isOn?: boolean;
  /** It is on, and its name says what a press does, as "Unmute". A screen reader would take both for the opposite. */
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
