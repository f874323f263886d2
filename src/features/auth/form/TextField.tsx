import { type ComponentProps, type ReactNode, useId } from 'react';

type TextFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange'> & {
  label: string;
  value: string;
  onChange: (value: string) => void;
  /** What is wrong with it; heard as soon as it is there. */
  error?: string;
  /** Stands at the end of the label's line, and comes after the input for the keyboard. */
  aside?: ReactNode;
  /** Shown inside, at the end of the input. */
  mark?: ReactNode;
};

export const TextField = ({ label, error = '', aside, mark, onChange, readOnly, ...input }: TextFieldProps) => {
  const id = useId();
  return (
    <div className="field">
      <label className="field__label" htmlFor={id}>
        {label}
      </label>
      <input
        type="text"
        {...input}
        id={id}
        className={`input input--l${readOnly ? ' input--quiet' : ''}`}
        readOnly={readOnly}
        aria-invalid={error !== '' || undefined}
        aria-describedby={`${id}-error`}
        onChange={(event) => onChange(event.currentTarget.value)}
      />
      {mark}
      {aside}
      <FieldFeedback id={`${id}-error`} message={error} />
    </div>
  );
};

export const FieldFeedback = ({ id, message }: { id: string; message: string }) => (
  <span className="field__error" id={id} role="status">
    {message}
  </span>
);
