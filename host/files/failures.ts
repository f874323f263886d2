import { messageOf } from '../../bridge/reading';

/** What the system's codes mean to an operator. */
const SENTENCES: Record<string, string> = {
  ENOSPC: 'The disk is full.',
  EDQUOT: 'The disk is full.',
  EFBIG: 'The disk takes no larger file.',
  EROFS: 'The disk is read-only.',
  EACCES: 'Studio does not have permission to use this file or folder.',
  EPERM: 'Studio does not have permission to use this file or folder.',
  ENOENT: 'The file or its folder is no longer there.',
  ENOTDIR: 'The file or its folder is no longer there.',
  EIO: 'The disk does not answer as it should.',
  ENODEV: 'The disk does not answer as it should.',
  ENXIO: 'The disk does not answer as it should.',
};

export const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException | undefined)?.code ?? '';

/** The same, with the system's own words where there are no better ones. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  SENTENCES[codeOf(error)] ?? messageOf(error, otherwise);

/** What has gone wrong with a file, as a sentence. `otherwise` stands for what has no better words of its own. */
export const fileFailure = (error: unknown, otherwise: string): string => {
  const { code = '', message } = (error ?? {}) as NodeJS.ErrnoException;
  return SENTENCES[code] ?? (code ? otherwise : message || otherwise);
};
