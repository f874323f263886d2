/*
 * Checks the text of the panel error report line by line, for a real error and for thrown values
 * that are none.
 */
import { expect, test } from 'vitest';
import { panelErrorReport } from './PanelErrorBoundary';

// Splitting at line breaks turns the stack into two entries, and the leading break of the
// component stack into the blank one.
test('a report has a fixed order, which support relies on', () => {
  const failure = Object.assign(new TypeError('No scene'), { stack: 'TypeError: No scene\n  at Scenes' });
  expect(panelErrorReport('Scenes', failure, '\n  at Panel').split('\n')).toEqual([
    '=== VarNelo Panel Error - Scenes ===',
    'message: No scene',
    'name: TypeError',
    'The live broadcast pipeline was NOT affected by this panel error.',
    '--- error stack ---',
    'TypeError: No scene',
    '  at Scenes',
    '--- component stack ---',
    '',
    '  at Panel',
  ]);
});

test.each([undefined, null, {}, 'thrown text'])('a report of %j, which is no error, is complete', (failure) => {
  const lines = panelErrorReport('Chat', failure, '').split('\n');
  expect(lines).toEqual(expect.arrayContaining(['message: unknown error', 'name: Error', '(no stack)']));
  expect(lines.at(-1)).toBe('(no component stack)');
});
