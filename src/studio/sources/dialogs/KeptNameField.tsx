import { useState } from 'react';
import { TextField } from '../../../ui';

type KeptNameFieldProps = { name: string; maxLength: number; onChange: (name: string) => void };

/**
 * The name is stored trimmed and never empty. This field shows what was typed until it loses the focus, so that spaces
 * can be typed.
 */
export const KeptNameField = ({ name, maxLength, onChange }: KeptNameFieldProps) => {
  const [typed, setTyped] = useState<string>();
  return (
    <TextField
      label="Name"
      maxLength={maxLength}
      value={typed ?? name}
      onChange={(text) => {
        setTyped(text);
        onChange(text);
      }}
      onBlur={() => setTyped(undefined)}
    />
  );
};
