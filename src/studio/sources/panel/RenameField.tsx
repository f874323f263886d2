import { type KeyboardEvent, useRef, useState } from 'react';
import { TextField } from '../../../ui';

type RenameFieldProps = {
  name: string;
  onRename: (name: string) => void;
  /** `byKey`: ended with a key, so the caller has to move the focus. */
  onEnd: (byKey: boolean) => void;
};

export const RenameField = ({ name, onRename, onEnd }: RenameFieldProps) => {
  const [typed, setTyped] = useState(name);
  // Removing the field takes its focus away, which would end the renaming a second time.
  const hasEnded = useRef(false);

  const end = (wanted: string, byKey: boolean) => {
    if (hasEnded.current) return;
    hasEnded.current = true;
    if (wanted && wanted !== name) onRename(wanted);
    onEnd(byKey);
  };
  const endByKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    end(event.key === 'Enter' ? typed.trim() : name, true);
  };

  return (
    <TextField
      label={`Rename ${name}`}
      hideLabel
      autoFocus
      value={typed}
      onChange={setTyped}
      onFocus={(event) => event.currentTarget.select()}
      onKeyDown={endByKey}
      onBlur={() => end(typed.trim(), false)}
    />
  );
};
