import type { ComponentProps, ReactNode } from 'react';
import { classes } from '../classes';

type PanelProps = ComponentProps<'section'> & {
  label: string;
  /** `Tabs` at the left of the bar. Without them, the label is the title. */
  tabs?: ReactNode;
  /** Icon buttons or a count at the right of the bar. */
  actions?: ReactNode;
  /** Stays visible below the scrolling content. */
  foot?: ReactNode;
  isFloating?: boolean;
};

/** A docked or floating panel with a bar, a scrolling body and a foot. */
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
