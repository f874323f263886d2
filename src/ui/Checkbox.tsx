import type { ReactNode } from 'react';

type CheckboxProps = {
  label: ReactNode;
  isChecked: boolean;
  onChange: (isChecked: boolean) => void;
  isDisabled?: boolean;
};

/** For an answer that takes effect with the dialog. What changes at once is a `Switch`. */
export const Checkbox = ({ label, isChecked, onChange, isDisabled }: CheckboxProps) => (
  <label className="check">
    <input
      type="checkbox"
      checked={isChecked}
      disabled={isDisabled}
      onChange={(event) => onChange(event.currentTarget.checked)}
    />
    {label}
  </label>
);
