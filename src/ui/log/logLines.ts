/** `number` is unique in the log and never changes, so it identifies lines with the same text. */
export type LogLine = { number: number; text: string };

export type LogLevel = 'error' | 'warn' | 'info';
const ERROR = /\b(?:error|failed|fatal)\b/i;
const WARNING = /\b(?:warn|warning|jitter|drop)\b/i;

export const logLineLevel = (text: string): LogLevel => {
  if (ERROR.test(text)) return 'error';
  return WARNING.test(text) ? 'warn' : 'info';
};

const MOST_CHARACTERS = 600_000;

/** Keeps the newest lines, as many as a view can show. */
export const capLogLines = (lines: readonly LogLine[], most = 1000): LogLine[] => {
  let first = lines.length;
  let characters = 0;
  while (first > 0 && lines.length - first < most) {
    characters += lines[first - 1]?.text.length ?? 0;
    if (characters > MOST_CHARACTERS) break;
    first -= 1;
  }
  return lines.slice(first);
};
