/*
 * Draws a tab strip whose selection belongs to the parent: a click, or a key that moves the focus
 * to another tab, ends in `onSelect`. The strip renders no panel. It only links the selected tab
 * to one through `controls`.
 */
import type { ReactNode } from 'react';
import { classes } from '../classes';
import { moveFocusByKey } from '../page/rovingFocus';

export type Tab<Id extends string> = {
  id: Id;
  label: ReactNode;
  badge?: ReactNode;
  isDisabled?: boolean;
  hint?: string;
};

type TabsProps<Id extends string> = {
  label: string;
  tabs: readonly Tab<Id>[];
  /**
   * Has to be the id of one of the `tabs`. If none matches, every tab gets tabIndex -1 and the Tab
   * key finds no way into the strip.
   */
  selected: Id;
  onSelect: (id: Id) => void;
  /** The id of the element that the selected tab shows. */
  controls?: string;
  className?: string;
};

/** Tab reaches only the selected tab. The arrow keys, Home and End select another. */
export const Tabs = <Id extends string>({ label, tabs, selected, onSelect, controls, className }: TabsProps<Id>) => (
  <div
    className={classes('tabs', className)}
    role="tablist"
    aria-label={label}
    onKeyDown={(event) => moveFocusByKey(event, '[role="tab"]')?.click()}
  >
    {tabs.map((tab) => (
      <button
        key={tab.id}
        type="button"
        className="tab"
        role="tab"
        aria-selected={tab.id === selected}
        aria-controls={tab.id === selected ? controls : undefined}
        tabIndex={tab.id === selected ? 0 : -1}
        disabled={tab.isDisabled}
        data-tip={tab.hint}
        onClick={() => onSelect(tab.id)}
      >
        {tab.label}
        {tab.badge}
      </button>
    ))}
  </div>
);
