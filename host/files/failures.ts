/** What the system's codes mean to an operator. */
const SENTENCES: Record<string, string> = {
  ENOSPC: 'The disk is full.',
  EDQUOT: 'The disk is full.',
  EROFS: 'The disk can only be read.',
  EACCES: 'The Studio has no right to use this file or folder.',
  EPERM: 'The Studio has no right to use this file or folder.',
  ENOENT: 'The file or its folder is no longer there.',
  ENOTDIR: 'The file or its folder is no longer there.',
  EIO: 'The disk does not answer as it should.',
};

/** What has gone wrong with a file, as a sentence. `otherwise` stands for what has no better words of its own. */
export const fileFailure = (error: unknown, otherwise: string): string => {
  const { code = '', message } = (error ?? {}) as NodeJS.ErrnoException;
  return SENTENCES[code] ?? (code ? otherwise : message || otherwise);
};
