import type { ReactNode } from 'react';

type CheckboxProps = {
  label: ReactNode;
  /** Its name for assistive technology, where the label beside it is too short. */
  name?: string;
  isChecked: boolean;
  onChange: (isChecked: boolean) => void;
  isDisabled?: boolean;
};

/** For an answer that takes effect with the dialog. What changes at once is a `Switch`. */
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
