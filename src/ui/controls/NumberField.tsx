/*
 * Draws a text input that acts as a spin button. Typed text stays in a local draft while the
 * parent keeps the value; a commit parses the draft, clamps it to the range and reports it only if
 * it differs from the current value.
 */
import { type KeyboardEvent, useState } from 'react';
import { withPlainDigits } from '../../typedText';
import { classes } from '../classes';
import { Field, type Labelled } from './Field';

type NumberFieldProps = Labelled & {
  value: number;
  onChange: (value: number) => void;
  min: number;
  max: number;
  /** What one press of an arrow adds. */
  step?: number;
  unit?: string;
  isQuiet?: boolean;
  isDisabled?: boolean;
  className?: string;
};

/** A typed number applies when it is complete: with Enter, an arrow, or when the field is left. Escape takes it back. */
export const NumberField = ({
  value,
  onChange,
  min,
  max,
  step = 1,
  unit,
  isQuiet,
  isDisabled,
  className,
  ...label
}: NumberFieldProps) => {
  // Null means that nothing is being typed, so the input shows `value`. An empty string is still a
  // draft, which lets the operator clear the field.
  const [draft, setDraft] = useState<string | null>(null);

  const apply = (text: string | null, added = 0) => {
    // Done before parsing, so text that is not a number also gives way to `value`.
    setDraft(null);
    // A blank draft counts as `value`. The first comma becomes a point: "2,5" gives 2.5, while
    // "1,2,3" is not a number and changes nothing.
    const entered = text?.trim() ? Number(withPlainDigits(text).replace(',', '.')) : value;
    if (!Number.isFinite(entered)) return;
    // The step is added before clamping: with a maximum of 10, ArrowUp on a typed 9.5 gives 10.
    const next = Math.min(Math.max(entered + added, min), max);
    if (next !== value) onChange(next);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const added = { ArrowUp: step, ArrowDown: -step }[event.key];
    if (added !== undefined) event.preventDefault();
    if (added !== undefined || event.key === 'Enter') return apply(draft, added);
    if (event.key !== 'Escape' || draft === null) return;
    // The first Escape belongs to the field, the next one to its dialog.
    event.preventDefault();
    setDraft(null);
  };

  return (
    <Field labelling={label as Labelled}>
      {(names) => (
        <span className={classes('amount', className)}>
          <input
            {...names}
            className={classes('input', isQuiet && 'input--quiet')}
            inputMode="decimal"
            role="spinbutton"
            aria-valuenow={value}
            aria-valuemin={min}
            aria-valuemax={max}
            aria-valuetext={unit && `${value} ${unit}`}
            disabled={isDisabled}
            value={draft ?? String(value)}
            onChange={(event) => setDraft(event.currentTarget.value)}
            onKeyDown={onKeyDown}
            onBlur={() => draft !== null && apply(draft)}
          />
          {unit && <span className="legend">{unit}</span>}
        </span>
      )}
    </Field>
  );
};
