import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from '../processes/children';

export type Clipboard = {
  /** False when no program can access the clipboard. */
  isAvailable: () => boolean;
  write: (content: string) => Promise<void>;
  read: () => Promise<string>;
};

/** `xclip` asks the program that owns the clipboard, and would wait forever if that hangs. */
const ANSWERS_WITHIN_MS = 3000;

const reach = async (direction: '-in' | '-out', content = ''): Promise<string> => {
  const program = findProgram('xclip');
  if (!program) throw new Error('Clipboard is not available. Install "xclip".');
  // Output is ignored when writing: `xclip` leaves a copy of itself running, which would keep the pipe open.
  const output = direction === '-out' ? 'pipe' : 'ignore';
  const child = startChild(program, ['-selection', 'clipboard', direction], {
    cwd: homedir(),
    stdio: ['pipe', output, 'ignore'],
  });
  const tooLate = setTimeout(() => child.kill('SIGKILL'), ANSWERS_WITHIN_MS);
  child.stdin?.on('error', () => {});
  child.stdin?.end(content);
  try {
    const [read, [code]] = await Promise.all([child.stdout ? text(child.stdout) : '', once(child, 'exit')]);
    if (code === null) throw new Error('The clipboard is not responding.');
    return read;
  } finally {
    clearTimeout(tooLate);
  }
};

/**
 * Under X11, a copied text stays in the program that offers it. So `xclip` leaves a copy of itself running until
 * something else is copied. It may outlive the Studio.
 */
export const systemClipboard: Clipboard = {
  isAvailable: () => findProgram('xclip') !== undefined,
  write: async (content) => {
    await reach('-in', content);
  },
  read: () => reach('-out'),
};
