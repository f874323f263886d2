import type { ReactNode } from 'react';

type CheckboxProps = {
  label: ReactNode;
  /** The accessible name, if the visible label is too short. */
  name?: string;
  isChecked: boolean;
  onChange: (isChecked: boolean) => void;
  isDisabled?: boolean;
};

/** For a choice that applies when the dialog is confirmed. For one that applies at once, use `Switch`. */
export const Checkbox = ({ label, name, isChecked, onChange, isDisabled }: CheckboxProps) => (
  <label className="check">
    <input
      type="checkbox"
      aria-label={name}
      checked={isChecked}
      disabled={isDisabled}
      onChange={(event) => onChange(event.currentTarget.checked)}
    />
    {label}
  </label>
);
