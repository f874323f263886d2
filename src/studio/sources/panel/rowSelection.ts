/*
 * Keeps the set of rows to be deleted together in step with the one source selected on the canvas.
 * A plain click empties the set, an adding click toggles a row in it, and a selection made
 * elsewhere clears it unless that source belongs to it.
 */
import { useState } from 'react';

/** `current` is the source that is selected on the canvas, `several` are those to be deleted together. */
export type RowSelection = { current: string | null; several: readonly string[] };

export const toggledInSelection = (
  { current, several }: RowSelection,
  clicked: string,
  shown: readonly string[],
): RowSelection => {
  const known = several.filter((key) => shown.includes(key));
  // The selected row counts as the first of the set: with a selected and nothing in several,
  // adding b gives a and b.
  const joinsFirst = known.length === 0 && current !== null && current !== clicked && shown.includes(current);
  const before = joinsFirst ? [current] : known;
  if (!before.includes(clicked)) return { current: clicked, several: [...before, clicked] };
  const others = before.filter((key) => key !== clicked);
  return { current: shown.find((key) => others.includes(key)) ?? current, several: others };
};

export const useRowSelection = (shown: readonly string[], current: string | null, select: (key: string) => void) => {
  const [several, setSeveral] = useState<readonly string[]>([]);
  const [seen, setSeen] = useState(current);
  // Adjusting state during render avoids showing the outdated set first.
  if (current !== seen) {
    setSeen(current);
    if (current === null || !several.includes(current)) setSeveral([]);
  }

  return {
    several: several.filter((key) => shown.includes(key)),
    clearSeveral: () => setSeveral([]),
    click: (key: string, isAdding: boolean) => {
      const next = isAdding ? toggledInSelection({ current, several }, key, shown) : { current: key, several: [] };
      setSeveral(next.several);
      if (next.current) select(next.current);
    },
  };
};
