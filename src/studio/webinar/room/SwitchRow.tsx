import type { ReactNode } from 'react';
import { Switch } from '../../../ui';
import { Problem } from '../Problem';

type SwitchRowProps = {
  label: string;
  note?: ReactNode;
  hint?: string;
  /** Why it did not change. */
  error?: string;
  isOn: boolean;
  isDisabled?: boolean;
  onChange: (isOn: boolean) => void;
};

/** A switch across the width of a panel, with its label on the left. */
export const SwitchRow = ({ label, note, hint, error = '', isOn, isDisabled = false, onChange }: SwitchRowProps) => (
  <>
    {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button inside it. */}
    <label className="switch-row" data-tip={hint}>
      <span>
        {label}
        {note && <span className="note">{note}</span>}
      </span>
      <Switch label={label} isOn={isOn} disabled={isDisabled} onChange={onChange} />
    </label>
    <Problem text={error} />
  </>
);
