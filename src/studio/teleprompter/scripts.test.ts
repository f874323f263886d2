/*
 * Checks what becomes of input from outside: stored scripts and settings, line directions, word
 * counts and opened files. Most cases feed in something damaged, oversized or mixed, and expect
 * either a repaired value or a defined fallback instead of an error.
 */
import { expect, test } from 'vitest';
import { splitLines } from './lines';
import { openScriptFile } from './openScriptFile';
import { countWords } from './scripts';
import { normalizeSettings } from './settings';
import { loadScripts } from './storedScripts';

/**
 * A storage that returns the given value as JSON for every key and ignores writes.
 */
const stored = (value: unknown) => ({ getItem: () => JSON.stringify(value), setItem: () => {} });

test('all readable stored scripts are restored, the newest first', () => {
  // The index is also the date, so s24 is the newest and s5 the last of the 20 that are kept.
  const scripts = Array.from({ length: 25 }, (_, index) => ({ id: `s${index}`, text: 'a\r\nb', updatedAt: index }));
  // Only the last of these has both an id and a text. Its date becomes 0, so it sorts behind the
  // others and is cut when they are there too.
  const broken = [null, { id: '', text: '' }, { id: 'x' }, { id: 'undated', name: '  A \n b ', text: '' }];
  const loaded = loadScripts(stored({ scripts: [...broken, ...scripts], activeScriptId: 's3', settings: 7 }));
  expect(loaded.scripts).toHaveLength(20);
  expect(loaded.scripts[0]).toEqual({ id: 's24', name: 'Untitled script', text: 'a\nb', updatedAt: 24 });
  // "s3" is one of the five that were too many.
  expect(loaded.activeScriptId).toBe('s24');
  expect(loadScripts(stored({ scripts: broken })).scripts).toMatchObject([{ name: 'A b', updatedAt: 0 }]);
  // The JSON breaks off, so parsing throws and loading falls back to no scripts.
  expect(loadScripts({ getItem: () => '{"scripts": [', setItem: () => {} }).activeScriptId).toBeNull();
});

test('settings out of range take the nearest value, and unknown ones the usual', () => {
  // The speed is rounded to a whole step, while the size and the line height are moved to their
  // limits. `mirror: 1` counts as false because nothing but `true` is accepted.
  const given = { speed: 6.7, fontSize: 200, lineHeight: 1.05, mirror: 1, direction: 'up', theme: 'pink' };
  const usual = { mirror: false, direction: 'auto', theme: 'classic' };
  expect(normalizeSettings(given)).toEqual({ speed: 7, fontSize: 96, lineHeight: 1.1, ...usual });
  expect(normalizeSettings({ speed: Number.NaN })).toEqual({ speed: 6, fontSize: 40, lineHeight: 1.6, ...usual });
});

test.each([
  ['12: (שלום) and English', 'rtl'],
  ['٣ apples', 'ltr'],
  ['Добрый', 'ltr'],
  ['... 12', 'rtl'],
  ['', 'rtl'],
])('in a Hebrew script "%s" reads %s', (line, direction) => {
  expect(splitLines(`ערב טוב\n${line}`, 'auto')[1]?.direction).toBe(direction);
  expect(splitLines(`ערב טוב\n${line}`, 'ltr')[1]?.direction).toBe('ltr');
});

// The Chinese line has 15 letters at two per word: 7.5, rounded up to 8. The Thai line has 21
// characters at four per word: 5.25, rounded up to 6. The lone hyphen is no word.
test.each([
  ['One more thing - and 3 others', 6],
  ['欢迎收看今天的节目，我们马上开始。', 8],
  ['ご覧いただき、ありがとう', 6],
  ['ยินดีต้อนรับสู่รายการ', 6],
  ['', 0],
])('"%s" counts as %i words', (text, words) => expect(countWords(text)).toBe(words));

/**
 * Each letter is followed by a zero byte, without a byte order mark in front.
 */
const utf16 = Uint8Array.from([...'Good'].flatMap((letter) => [letter.charCodeAt(0), 0]));
test.each([
  { name: 'a text', parts: ['\ufeffGuten\r\nAbend'], opened: { text: 'Guten\nAbend', isCut: false } },
  { name: 'a picture', parts: [Uint8Array.of(0xff, 0xd8, 0xff, 0xe0)], opened: undefined },
  { name: 'UTF-16', parts: [utf16], opened: undefined },
  { name: 'a long text', parts: ['é'.repeat(50_000)], opened: { text: 'é'.repeat(40_000), isCut: true } },
  {
    name: 'a very long one',
    parts: ['a', '…'.repeat(300_000)],
    opened: { text: `a${'…'.repeat(39_999)}`, isCut: true },
  },
  { name: 'the longest text with line ends of two', parts: ['\r\n'.repeat(40_000)], opened: { isCut: false } },
])('opening $name', async ({ parts, opened }) => {
  // Only the last extension is taken off the name. The case with 40,000 line ends of two
  // characters fits exactly, since each becomes one character.
  const script = await openScriptFile(new File(parts, 'evening.final.txt'));
  if (opened) expect(script).toMatchObject({ name: 'evening.final', ...opened });
  else expect(script).toBeUndefined();
});
