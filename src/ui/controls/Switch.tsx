/*
 * A button that reports the opposite of `isOn` on a click and keeps no state, so it flips only
 * once the parent passes the new value.
 */
import type { ComponentProps } from 'react';
import { classes } from '../classes';

type SwitchProps = Omit<ComponentProps<'button'>, 'onChange' | 'children' | 'role' | 'aria-label' | 'aria-checked'> & {
  label: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
};

export const Switch = ({ label, isOn, onChange, className, ...rest }: SwitchProps) => (
  <button
    type="button"
    {...rest}
    role="switch"
    className={classes('switch', className)}
    aria-label={label}
    aria-checked={isOn}
    onClick={() => onChange(!isOn)}
  />
);
