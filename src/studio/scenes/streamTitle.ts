const LONGEST_TITLE = 100;
/** What every broadcast was called before operators chose a title themselves. */
const FORMER_DEFAULT = 'Live with VarNelo';

export const sanitizeStreamTitle = (title: unknown): string => {
  if (typeof title !== 'string' || title.trim() === FORMER_DEFAULT) return '';
  return title.slice(0, LONGEST_TITLE);
};
