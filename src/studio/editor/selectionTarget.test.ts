/*
 * Commits changes to a text through its selection target and checks whether the stored text still
 * remembers the height from which it was raised.
 */
import { expect, test } from 'vitest';
import { defaultTextStyle } from '../composition';
import { type BoxActions, selectionTargetOf } from './selectionTarget';

// The box already lies at y 386, so the first change only moves it sideways and 450 stays. A new y
// or a rotation forgets it.
test.each([
  { change: { x: 40, y: 386 }, raisedFrom: 450 },
  { change: { y: 300 }, raisedFrom: undefined },
  // Otherwise it would leap down with the next change of the format.
  { change: { rotation: 10 }, raisedFrom: undefined },
])('a text that has moved up for its second line and gets $change returns to $raisedFrom', ({ change, raisedFrom }) => {
  const box = { x: 20, y: 386, w: 400, h: 120 };
  const source = { id: 't', name: 'T', content: 'A', style: defaultTextStyle(), raisedFrom: 450, ...box };
  let stored = { ...source, raisedFrom: source.raisedFrom as number | undefined };
  // Spreading copies a field that is present but `undefined`, which clears `raisedFrom`; a change
  // without that field leaves 450 in place.
  const updateTextSourceBox: BoxActions['updateTextSourceBox'] = (_id, fields) => {
    stored = { ...stored, ...fields };
  };
  selectionTargetOf({ kind: 'text', key: 'text:t', level: 1, source }, { updateTextSourceBox } as BoxActions).commit(
    change,
  );
  expect(stored.raisedFrom).toBe(raisedFrom);
});
