import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../classes';

type PanelProps = ComponentProps<'section'> & {
  label: string;
  /** Left in the bar: `Tabs`, or a plain title when it is left out. */
  tabs?: ReactNode;
  /** Right in the bar: icon buttons, a count. */
  actions?: ReactNode;
  /** Stays below the content, which scrolls. */
  foot?: ReactNode;
  isFloating?: boolean;
};

/** A docked or floating panel: a bar, a body that scrolls, a foot. Its children are lists or paragraphs. */
export const Panel = ({ label, tabs, actions, foot, isFloating = false, className, children, ...rest }: PanelProps) => (
  <section {...rest} className={classes('panel', isFloating && 'panel--float', className)} aria-label={label}>
    <header className="panel__bar">
      {tabs ?? (
        <div className="tabs grow">
          <h2 className="tab tab--title">{label}</h2>
        </div>
      )}
      {actions}
    </header>
    <div className="panel__body scroll">{children}</div>
    {foot && <div className="panel__foot">{foot}</div>}
  </section>
);
