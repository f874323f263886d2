import type { ComponentProps } from 'react';
import { classes } from '../classes';

type KeyProps = Omit<ComponentProps<'button'>, 'aria-label' | 'aria-pressed'> & {
  label: string;
  isOn?: boolean;
  /** It is on, and its name says what a press does, as "Unmute". A screen reader would take both for the opposite. */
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
