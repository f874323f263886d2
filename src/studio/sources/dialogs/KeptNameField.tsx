import { useState } from 'react';
import { TextField } from '../../../ui';

type KeptNameFieldProps = { name: string; maxLength: number; onChange: (name: string) => void };

/** A kept name is trimmed and never empty. While it is typed it has to be both, or no second word could begin. */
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
