/*
 * Draws a labelled native select with a message below it, and reports the chosen text to the
 * caller, who holds the value. The first option is the placeholder with an empty value, so
 * choosing it reports an empty string.
 */
import { type ComponentProps, useId } from 'react';
import { FieldFeedback } from './TextField';

type SelectFieldProps = Omit<ComponentProps<'select'>, 'value' | 'onChange'> & {
  label: string;
  /** Stands for having chosen nothing. */
  placeholder: string;
  /**
   * Each entry is at once the key, the text and the value of its option, so entries must differ.
   */
  options: readonly string[];
  value: string;
  onChange: (value: string) => void;
  error?: string;
};

export const SelectField = ({
  label,
  placeholder,
  options,
  value,
  error = '',
  onChange,
  ...rest
}: SelectFieldProps) => {
  const id = useId();
  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        {label}
      </label>
      <select
        {...rest}
        id={id}
        className="select select--l"
        value={value}
        aria-invalid={error !== '' || undefined}
        aria-describedby={`${id}-error`}
        onChange={(event) => onChange(event.currentTarget.value)}
      >
        <option value="">{placeholder}</option>
        {options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
      <FieldFeedback id={`${id}-error`} message={error} />
    </div>
  );
};
