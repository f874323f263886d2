/**
 * Defines scripts and the rules that keep them within bounds: tidy names, one kind of line end, a
 * longest text and a greatest number of scripts. Changes go through `withScript`, which normalizes
 * the script, replaces the one with the same id and cuts the list to the newest. Word counts and
 * reading times are estimates derived from the text.
 */
export type Script = { id: string; name: string; text: string; updatedAt: number };

/** An edited script that is not saved yet. */
export type Draft = Omit<Script, 'updatedAt'>;

export const MOST_SCRIPTS = 20;
export const LONGEST_TEXT = 40_000;
const LONGEST_NAME = 80;

/**
 * Tells apart ids that are made within the same millisecond.
 */
let scriptsMade = 0;
export const newScriptId = (): string => {
  scriptsMade += 1;
  return `tp_${Date.now().toString(36)}_${scriptsMade.toString(36)}`;
};

/**
 * Trims again after the cut, which may have left a space at the end. A name of nothing but spaces
 * gets the default.
 */
export const normalizeScriptName = (name: string): string =>
  name.replace(/\s+/g, ' ').trim().slice(0, LONGEST_NAME).trim() || 'Untitled script';

/** Never cuts an emoji in half. */
export const normalizeScriptText = (text: string): string => {
  // A pair of carriage return and line feed becomes one line end, so the length is checked after
  // this step.
  const lines = text.replace(/\r\n?/g, '\n');
  return lines.length > LONGEST_TEXT ? lines.slice(0, LONGEST_TEXT).replace(/[\ud800-\udbff]$/, '') : lines;
};

/** Shortens new text that does not fit. Only the end of what was typed or pasted is left out. */
export const withoutOverflow = (before: string, after: string): string => {
  // With 39,998 characters before and five pasted, the overflow is 3: the first two pasted
  // characters stay, and the text behind the cursor is kept whole. This relies on `before` being
  // within the limit.
  const overflow = after.length - LONGEST_TEXT;
  if (overflow <= 0) return after;
  let start = 0;
  while (start < before.length && before[start] === after[start]) start += 1;
  let behind = 0;
  // Stops where the shared start ends, so that no character of `before` is counted twice.
  while (behind < before.length - start && before.at(-1 - behind) === after.at(-1 - behind)) behind += 1;
  const end = after.length - behind;
  return after.slice(0, end - overflow).replace(/[\ud800-\udbff]$/, '') + after.slice(end);
};

export const normalizeScript = ({ id, name, text, updatedAt }: Script): Script => ({
  id,
  name: normalizeScriptName(name),
  text: normalizeScriptText(text),
  updatedAt,
});

const byNewest = (a: Script, b: Script) => b.updatedAt - a.updatedAt;
export const newestScripts = (scripts: readonly Script[]): Script[] =>
  scripts.toSorted(byNewest).slice(0, MOST_SCRIPTS);

/**
 * The changed script goes in front because sorting is stable: it then wins against others with the
 * same date.
 */
export const withScript = (scripts: readonly Script[], script: Script): Script[] =>
  newestScripts([normalizeScript(script), ...scripts.filter(({ id }) => id !== script.id)]);

const WORDS_PER_MINUTE = 140;

/** Scripts without spaces between words, and how many letters are about one word. */
const UNSPACED = [
  { letters: /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/gu, perWord: 2 },
  { letters: /[\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/gu, perWord: 4 },
];

export const countWords = (text: string): number => {
  const unspaced = UNSPACED.map(({ letters, perWord }) => (text.match(letters)?.length ?? 0) / perWord);
  // Unspaced letters become spaces, so that words next to them still count: “Vue入门” is one word
  // plus two letters at two per word, so 2.
  const others = UNSPACED.reduce((rest, { letters }) => rest.replace(letters, ' '), text).split(/\s+/);
  const spaced = others.filter((word) => /[\p{L}\p{N}]/u.test(word)).length;
  return Math.ceil(unspaced.reduce((sum, words) => sum + words, spaced));
};

/** As "2:05". */
export const readingTime = (words: number): string => {
  // Rounds the whole time before it is split, so the seconds never show as 60: 419 words give 180
  // s, “3:00”.
  const seconds = Math.round((words / WORDS_PER_MINUTE) * 60);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
};
