/*
 * Narrows log lines to those that contain the search text and also belong to the chosen category.
 * Categories go by words in the text, so a line can belong to several.
 */
import { searchable } from '../../typedText';
import { type LogLine, logLineLevel } from '../../ui';

export const LOG_CATEGORIES = ['All', 'Stream', 'Devices', 'Network', 'Warnings'] as const;
export type LogCategory = (typeof LOG_CATEGORIES)[number];

const SUBJECTS = {
  Stream: /youtube|encoder|production|stream|destination/i,
  Devices: /camera|audio|microphone|device/i,
  Network: /network|jitter|upload|bitrate/i,
};

const isOf = (category: LogCategory, text: string): boolean => {
  if (category === 'All') return true;
  return category === 'Warnings' ? logLineLevel(text) === 'warn' : SUBJECTS[category].test(text);
};

/** A search also finds the level of a line, such as "warn". */
export const filterLines = (lines: readonly LogLine[], search: string, category: LogCategory): readonly LogLine[] => {
  const sought = searchable(search.trim());
  // With nothing to filter, the caller gets the same array back, not a copy.
  if (!sought && category === 'All') return lines;
  return lines.filter(
    ({ text }) => (!sought || searchable(`${logLineLevel(text)} ${text}`).includes(sought)) && isOf(category, text),
  );
};
