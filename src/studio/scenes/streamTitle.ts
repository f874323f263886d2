const LONGEST_TITLE = 100;
/** The title of every broadcast before operators could choose one. */
const FORMER_DEFAULT = 'Live with VarNelo';

export const sanitizeStreamTitle = (title: unknown): string => {
  if (typeof title !== 'string' || title.trim() === FORMER_DEFAULT) return '';
  return title.slice(0, LONGEST_TITLE);
};
