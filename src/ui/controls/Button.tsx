import type { ComponentProps, MouseEvent } from 'react';
import { classes } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type ButtonProps = ComponentProps<'button'> & {
  /** `main`: the one main action. `danger`: cannot be undone. `air`: changes what the audience gets. */
  kind?: 'default' | 'main' | 'quiet' | 'danger' | 'air';
  size?: 's' | 'm' | 'l';
  isWide?: boolean;
  icon?: IconDrawing;
  /** Shows a spinner and ignores presses. The button keeps its focus. */
  isBusy?: boolean;
};

const ignorePress = (event: MouseEvent) => event.preventDefault();

export const Button = ({
  kind = 'default',
  size = 'm',
  isWide = false,
  icon,
  isBusy = false,
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) => (
  <button
    type="button"
    {...rest}
    className={classes(
      'btn',
      kind !== 'default' && `btn--${kind}`,
      size !== 'm' && `btn--${size}`,
      isWide && 'btn--wide',
      className,
    )}
    aria-busy={isBusy || undefined}
    onClick={isBusy ? ignorePress : onClick}
  >
    {isBusy ? <span className="spinner" /> : icon && <Icon of={icon} />}
    {children}
  </button>
);
