import type { ComponentProps } from 'react';
import { classes } from '../classes';

type KeyProps = Omit<ComponentProps<'button'>, 'aria-label' | 'aria-pressed'> & {
  label: string;
  isOn?: boolean;
  /** Like `isOn`, but for a label that names the next action, such as "Unmute". A screen reader would read "Unmute, pressed". */
  isLit?: boolean;
  /** Changes only what the operator hears. */
  isForEar?: boolean;
};

/** A letter or an icon that lights up when it is on. */
export const Key = ({ label, isOn, isLit, isForEar = false, className, ...rest }: KeyProps) => (
  <button
    type="button"
    {...rest}
    className={classes('key', isForEar && 'key--ear', className)}
    aria-label={label}
    aria-pressed={isOn}
    data-lit={isLit || undefined}
  />
);
