import { classes } from '../classes';
import { moveFocusByKey, tabStopOf } from '../page/rovingFocus';
import { Icon, type IconDrawing } from '../pictures/Icon';
import type { Option } from './Select';

type SegmentsProps<Value extends string> = {
  label: string;
  options: readonly (Option<Value> & { hint?: string; icon?: IconDrawing })[];
  /** Null if none of the options is selected. */
  value: Value | null;
  onChange: (value: Value) => void;
  /** For a choice that changes the show at once: the arrows only move the focus, and Enter or Space chooses. */
  isChosenByPress?: boolean;
  className?: string;
};

/** A choice among a few visible options. For the keyboard it is a radio group. */
export const Segments = <Value extends string>({
  label,
  options,
  value,
  onChange,
  isChosenByPress,
  className,
}: SegmentsProps<Value>) => {
  const tabStop = tabStopOf(options, (option) => option.value === value);
  return (
    <div
      className={classes('seg', className)}
      role="radiogroup"
      aria-label={label}
      onKeyDown={(event) => {
        const reached = moveFocusByKey(event, '[role="radio"]');
        if (!isChosenByPress) reached?.click();
      }}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input cannot look like a segment.
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          tabIndex={option === tabStop ? 0 : -1}
          data-tip={option.hint}
          disabled={option.isDisabled}
          onClick={() => onChange(option.value)}
        >
          {option.icon && <Icon of={option.icon} />}
          {option.label}
        </button>
      ))}
    </div>
  );
};
