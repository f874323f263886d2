import { messageOf } from '../../bridge/reading';

/** The system's error codes, explained to the operator. */
const SENTENCES: Record<string, string> = {
  ENOSPC: 'The disk is full.',
  EDQUOT: 'The disk is full.',
  EFBIG: 'The disk does not support a file this large.',
  EROFS: 'The disk is read-only.',
  EACCES: 'Studio does not have permission to use this file or folder.',
  EPERM: 'Studio does not have permission to use this file or folder.',
  ENOENT: 'The file or its folder is no longer there.',
  ENOTDIR: 'The file or its folder is no longer there.',
  EIO: 'The disk is not responding properly.',
  ENODEV: 'The disk is not responding properly.',
  ENXIO: 'The disk is not responding properly.',
};

export const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException | undefined)?.code ?? '';

/** Like `fileFailure`, but uses the system's own message when there is no better one. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  SENTENCES[codeOf(error)] ?? messageOf(error, otherwise);

/** Describes a failed file operation in a sentence. `otherwise` is used for codes without an explanation. */
export const fileFailure = (error: unknown, otherwise: string): string => {
  const { code = '', message } = (error ?? {}) as NodeJS.ErrnoException;
  return SENTENCES[code] ?? (code ? otherwise : message || otherwise);
};
