/*
 * Shows a verification code as one input per digit and moves the focus between them. The parent
 * owns the digits: typing and pasting go through helpers that return the new digits and the box to
 * focus, and `enter` passes both on. Arrow-like keys that only move the focus leave the digits
 * alone.
 */
import { useEffect, useRef } from 'react';
import { type CodeEntry, fillCode, placeAfterKey, typeDigit } from '../session/verificationCode';

type CodeBoxesProps = {
  digits: readonly string[];
  isWrong: boolean;
  onChange: (digits: readonly string[]) => void;
};

/** The boxes for a verification code, one per digit. */
export const CodeBoxes = ({ digits, isWrong, onChange }: CodeBoxesProps) => {
  // The inputs by place, so that the focus can be moved to a box by its number.
  const boxes = useRef<(HTMLInputElement | null)[]>([]);

  // Focus the first box at the start, and again after a new code was sent.
  useEffect(() => {
    const isEmpty = digits.every((digit) => !digit);
    // Deleting the last remaining digit also empties the code. The focus then stays in the box
    // where the person is, rather than jumping to the first.
    if (isEmpty && !boxes.current.includes(document.activeElement as HTMLInputElement)) boxes.current[0]?.focus();
  }, [digits]);

  const enter = (entry: CodeEntry) => {
    onChange(entry.digits);
    boxes.current[entry.focus]?.focus();
  };

  return (
    <fieldset
      className="code"
      aria-label="Four-digit verification code"
      aria-invalid={isWrong || undefined}
      onPaste={(event) => {
        // Keeps the browser from also inserting the pasted text into the focused box. The handler
        // sits on the fieldset, so a paste into any box fills the code.
        event.preventDefault();
        enter(fillCode(event.clipboardData.getData('text')));
      }}
    >
      {digits.map((digit, place) => (
        <input
          // biome-ignore lint/suspicious/noArrayIndexKey: the boxes never move
          key={place}
          ref={(box) => {
            boxes.current[place] = box;
          }}
          className="input code__box"
          inputMode="numeric"
          name={`code-${place + 1}`}
          autoComplete={place === 0 ? 'one-time-code' : 'off'}
          aria-label={`Verification code digit ${place + 1}`}
          aria-invalid={isWrong || undefined}
          value={digit}
          // Typing over a digit replaces it.
          onFocus={(event) => event.currentTarget.select()}
          onChange={(event) => enter(typeDigit(digits, place, event.currentTarget.value))}
          onKeyDown={(event) => {
            const next = placeAfterKey(digits, place, event.key);
            // The same place means that the key moves nothing. Its default action must then go on,
            // or digits could not be typed.
            if (next === place) return;
            event.preventDefault();
            boxes.current[next]?.focus();
          }}
        />
      ))}
    </fieldset>
  );
};
