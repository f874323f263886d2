import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { useStore } from '../../../store';
import { classes, IconButton } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { FoldId } from './folds';

type SectionProps = {
  id: FoldId;
  title: string;
  /** What is shown and hidden, as its button says it. */
  what: string;
  /** Stays in sight while the rest is folded away. */
  head?: ReactNode;
  /** It stands at the foot, and opens upwards. */
  isAtFoot?: boolean;
  className?: string;
  children: ReactNode;
};

/** A part of a panel that can be folded away. What it shows keeps its own state meanwhile. */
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
