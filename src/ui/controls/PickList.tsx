/*
 * Draws a listbox of buttons in which choice follows focus: a key that moves the focus also clicks
 * the row it reaches, so mouse and keyboard both end in `onPick`. The list keeps no state. The
 * highlight and the check mark move only when the caller passes the new id back as `picked`.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../classes';
import { moveFocusByKey, tabStopOf } from '../page/rovingFocus';
import { Icon, type IconDrawing } from '../pictures/Icon';

export type PickListItem<Id extends string> = {
  id: Id;
  name: ReactNode;
  more?: ReactNode;
  icon?: IconDrawing;
  /**
   * The row's button is disabled, so a click on it does not reach `onPick`.
   */
  isDisabled?: boolean;
};

type PickListProps<Id extends string> = {
  label: string;
  picks: readonly PickListItem<Id>[];
  picked: Id | null;
  onPick: (id: Id) => void;
  className?: string;
};

/** A choice among rows, such as cameras or displays. The arrow keys choose. */
export const PickList = <Id extends string>({ label, picks, picked, onPick, className }: PickListProps<Id>) => {
  // While `picked` is null the test matches no row. If no tab stop comes back, `tabStop?.id`
  // equals no id and every row gets -1.
  const tabStop = tabStopOf(picks, ({ id }) => id === picked);
  return (
    <div
      className={className}
      role="listbox"
      aria-label={label}
      tabIndex={-1}
      onKeyDown={(event) => moveFocusByKey(event, '[role="option"]')?.click()}
    >
      {picks.map(({ id, name, more, icon, isDisabled }) => (
        <button
          key={id}
          type="button"
          className={classes('row', 'pick')}
          role="option"
          aria-selected={id === picked}
          tabIndex={id === tabStop?.id ? 0 : -1}
          disabled={isDisabled}
          onClick={() => onPick(id)}
        >
          {icon && <Icon of={icon} />}
          <span className="row__text">
            <span className="row__name">{name}</span>
            {more && <span className="row__more">{more}</span>}
          </span>
          {id === picked && <Icon of={Check} />}
        </button>
      ))}
    </div>
  );
};
