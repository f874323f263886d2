/*
 * Checks copying against a simulated clipboard whose reading can differ from what was written.
 * This lets the tests imitate changed line endings, another program's interference and a missing
 * clipboard, and count the writes each case causes.
 */
import { expect, test } from 'vitest';
import { writeTextToClipboard } from './clipboard';

/** Stores the text that `keep` returns for each write. */
const clipboardThat = (keep: (text: string, write: number) => string, available = true) => {
  const written: string[] = [];
  return {
    written,
    isAvailable: () => available,
    write: async (text: string) => void written.push(text),
    // Passes on the latest text and the number of writes so far, so a test can make the first
    // reading fail and the second succeed.
    read: async () => keep(written.at(-1) ?? '', written.length),
  };
};
const faithful = () => clipboardThat((text) => text);

test('a copied text is verified, ignoring changed line endings', async () => {
  const clipboard = clipboardThat((text) => text.replaceAll('\r\n', '\n'));
  expect(await writeTextToClipboard('one\r\ntwo', clipboard)).toEqual({ ok: true });
  expect(clipboard.written).toEqual(['one\r\ntwo']);
});

test('a copy that another program replaces is tried again once', async () => {
  expect(
    await writeTextToClipboard(
      'key',
      clipboardThat((text, write) => (write > 1 ? text : 'other')),
    ),
  ).toEqual({
    ok: true,
  });
  const stubborn = clipboardThat(() => 'other');
  expect(await writeTextToClipboard('key', stubborn)).toEqual({
    ok: false,
    message: 'Clipboard write could not be verified.',
  });
  // Two writes and no more: the first attempt and a single retry.
  expect(stubborn.written).toHaveLength(2);
});

// The long text is one character over the limit of 1,000,000. Each row has its own clipboard, so
// an empty list of writes proves that this case wrote nothing.
test.each([
  ['nothing', '', faithful(), 'There is no text to copy.'],
  ['a number', 5, faithful(), 'There is no text to copy.'],
  ['too much', 'x'.repeat(1_000_001), faithful(), 'The copied text is too large.'],
  ['no clipboard', 'x', clipboardThat((text) => text, false), 'Clipboard is not available.'],
])('%s is refused before anything is written', async (_case, text, clipboard, message) => {
  expect(await writeTextToClipboard(text, clipboard)).toEqual({ ok: false, message });
  expect(clipboard.written).toEqual([]);
});
