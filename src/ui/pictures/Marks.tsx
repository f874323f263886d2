import { Fragment, type ReactNode } from 'react';
import { classes, type Tally } from '../classes';
import { Icon, type IconDrawing } from './Icon';

/** A ring while unlit, a disc when lit: in the colour of its tally, else ivory for switched on. */
export const Lamp = ({ tally, isOn = false }: { tally?: Tally | undefined; isOn?: boolean }) => (
  <span className={classes('lamp', isOn && 'lamp--on')} data-tally={tally} />
);

/** Something is busy. A word beside it says with what. */
export const Spinner = () => <span className="spinner" />;

type BadgeProps = {
  tally?: Tally | undefined;
  /** Says what is counted, where no word beside it does. */
  label?: string;
  children: ReactNode;
};

/** A count. */
export const Badge = ({ tally, label, children }: BadgeProps) => (
  <span className="badge" data-tally={tally} {...(label && { role: 'img', 'aria-label': label })}>
    {children}
  </span>
);

type ChipProps = {
  tally?: Tally | undefined;
  isLit?: boolean;
  /** Without an outline, beside a lamp or a spinner. */
  isBare?: boolean;
  size?: 'm' | 'l';
  icon?: IconDrawing;
  className?: string;
  children: ReactNode;
};

/** A state in a word. */
export const Chip = ({ tally, isLit, isBare, size = 'm', icon, className, children }: ChipProps) => (
  <span
    className={classes('chip', size === 'l' && 'chip--l', isLit && 'chip--lit', isBare && 'chip--bare', className)}
    data-tally={tally}
  >
    {icon && <Icon of={icon} />}
    {children}
  </span>
);

/** "Ctrl+Alt+P" as three keys. */
export const Shortcut = ({ keys }: { keys: string }) => (
  <span className="shortcut">
    {keys.split('+').map((key) => (
      <Fragment key={key}>
        <kbd className="kbd">{key}</kbd>
      </Fragment>
    ))}
  </span>
);
