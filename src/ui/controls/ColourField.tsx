type ColourFieldProps = { label: string; value: string; onChange: (value: string) => void; isDisabled?: boolean };

/** A swatch that opens the browser's color picker. The value is #rrggbb. */
export const ColourField = ({ label, value, onChange, isDisabled }: ColourFieldProps) => (
  <input
    className="swatch"
    type="color"
    aria-label={label}
    value={value}
    disabled={isDisabled}
    onChange={(event) => onChange(event.currentTarget.value)}
  />
);
