import type { ComponentType } from 'react';

type Props = {
  label: string;
  icon: ComponentType<{ className?: string }>;
  onClick: () => void;
  disabled?: boolean;
  /** Seldom needed: seen while the pointer or the focus is in the panel. */
  isRare?: boolean;
};

export const DockButton = ({ label, icon: Icon, onClick, disabled, isRare }: Props) => (
  <button
    type="button"
    className={`icon-btn ${isRare ? 'dock__rare' : ''}`}
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={onClick}
  >
    <Icon className="icon" />
  </button>
);
