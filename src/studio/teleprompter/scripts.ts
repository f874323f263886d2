export type Script = { id: string; name: string; text: string; updatedAt: number };

/** What is being typed into a script, and not saved. */
export type Draft = Omit<Script, 'updatedAt'>;

export const MOST_SCRIPTS = 20;
export const LONGEST_TEXT = 40_000;
const LONGEST_NAME = 80;

let scriptsMade = 0;
export const newScriptId = (): string => {
  scriptsMade += 1;
  return `tp_${Date.now().toString(36)}_${scriptsMade.toString(36)}`;
};

export const normalizeScriptName = (name: string): string =>
  name.replace(/\s+/g, ' ').trim().slice(0, LONGEST_NAME).trim() || 'Untitled script';

/** Without half of an emoji at the cut. */
export const normalizeScriptText = (text: string): string => {
  const lines = text.replace(/\r\n?/g, '\n');
  return lines.length > LONGEST_TEXT ? lines.slice(0, LONGEST_TEXT).replace(/[\ud800-\udbff]$/, '') : lines;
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

export const withScript = (scripts: readonly Script[], script: Script): Script[] =>
  newestScripts([normalizeScript(script), ...scripts.filter(({ id }) => id !== script.id)]);

const WORDS_PER_MINUTE = 140;

export const countWords = (text: string): number => text.match(/\S+/g)?.length ?? 0;

/** As "2:05". */
export const readingTime = (words: number): string => {
  const seconds = Math.round((words / WORDS_PER_MINUTE) * 60);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
};
