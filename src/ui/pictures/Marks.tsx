import { Fragment, type ReactNode } from 'react';
import { classes, type Tally } from '../classes';
import { Icon, type IconDrawing } from './Icon';

/** A ring when off, a disc when on. Without a tally it is ivory. */
export const Lamp = ({ tally, isOn = false }: { tally?: Tally; isOn?: boolean }) => (
  <span className={classes('lamp', isOn && 'lamp--on')} data-tally={tally} />
);

/** Put a word beside it that says what is happening. */
export const Spinner = () => <span className="spinner" />;

type BadgeProps = {
  tally?: Tally;
  /** The accessible name, if no word beside it says what is counted. */
  label?: string;
  children: ReactNode;
};

export const Badge = ({ tally, label, children }: BadgeProps) => (
  <span className="badge" data-tally={tally} {...(label && { role: 'img', 'aria-label': label })}>
    {children}
  </span>
);

type ChipProps = {
  tally?: Tally;
  isLit?: boolean;
  /** Without an outline, for use beside a lamp or a spinner. */
  isBare?: boolean;
  size?: 'm' | 'l';
  icon?: IconDrawing;
  className?: string;
  children: ReactNode;
};

/** A short word for a state. */
export const Chip = ({ tally, isLit, isBare, size = 'm', icon, className, children }: ChipProps) => (
  <span
    className={classes('chip', size === 'l' && 'chip--l', isLit && 'chip--lit', isBare && 'chip--bare', className)}
    data-tally={tally}
  >
    {icon && <Icon of={icon} />}
    {children}
  </span>
);

/** Shows "Ctrl+Alt+P" as three keys. */
export const Shortcut = ({ keys }: { keys: string }) => (
  <span className="shortcut">
    {keys.split('+').map((key) => (
      <Fragment key={key}>
        <kbd className="kbd">{key}</kbd>
      </Fragment>
    ))}
  </span>
);
