import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { useStore } from '../../../store';
import { classes, IconButton } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { FoldId } from './folds';

type SectionProps = {
  id: FoldId;
  title: string;
  /** The object in the button's label, as in "Hide layouts". */
  what: string;
  /** Stays visible while the section is folded. */
  head?: ReactNode;
  /** The section is at the bottom and opens upwards. */
  isAtFoot?: boolean;
  className?: string;
  children: ReactNode;
};

/** A part of a panel that can be folded. Its content stays mounted and keeps its state. */
export const Section = ({ id, title, what, head, isAtFoot = false, className, children }: SectionProps) => {
  const { folds, actions } = useWebinar();
  const isFolded = useStore(folds, (now) => now[id]);
  const contentId = useId();
  return (
    <section className={classes('fold', className)} aria-label={title}>
      <header className="fold__bar">
        <h3 className="legend">{title}</h3>
        <span className="fold__head grow">{head}</span>
        <IconButton
          icon={isFolded === isAtFoot ? ChevronUp : ChevronDown}
          label={`${isFolded ? 'Show' : 'Hide'} ${what}`}
          aria-expanded={!isFolded}
          aria-controls={contentId}
          onClick={() => actions.setFolded(id, !isFolded)}
        />
      </header>
      <div id={contentId} className="fold__content" hidden={isFolded}>
        {children}
      </div>
    </section>
  );
};
