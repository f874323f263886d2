/*
 * Wraps a native select in a `Field`, whose render function supplies the naming props for the
 * element. The parent owns the value: a change is looked up in `options` and reported as a typed
 * value.
 */
import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Field, type Labelled } from './Field';

export type Option<Value extends string> = { value: Value; label: string; isDisabled?: boolean };

type SelectProps<Value extends string> = Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'aria-label'> &
  Labelled & {
    options: readonly Option<Value>[];
    value: Value;
    onChange: (value: Value) => void;
  };

export const Select = <Value extends string>({
  label,
  hideLabel,
  error,
  hint,
  options,
  value,
  onChange,
  className,
  ...rest
}: SelectProps<Value>) => (
  <Field labelling={{ label, hideLabel, error, hint } as Labelled} className={className}>
    {(names) => (
      <select
        {...rest}
        {...names}
        className={classes('select', hideLabel && className)}
        value={value}
        onChange={(event) => {
          // Options are rendered one for one in array order, so the index fits both lists, and the
          // result has the type `Value` instead of a plain string. With nothing selected the index
          // is -1, which finds nothing, and `onChange` is not called.
          const chosen = options[event.currentTarget.selectedIndex];
          if (chosen) onChange(chosen.value);
        }}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} disabled={option.isDisabled}>
            {option.label}
          </option>
        ))}
      </select>
    )}
  </Field>
);
