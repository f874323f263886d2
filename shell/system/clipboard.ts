import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from '../processes/children';

export type Clipboard = {
  /** False where no program can reach the clipboard. */
  isAvailable: () => boolean;
  write: (content: string) => Promise<void>;
  read: () => Promise<string>;
};

/** The program asks whoever holds the clipboard, and waits for ever for one that hangs. */
const ANSWERS_WITHIN_MS = 3000;

const reach = async (direction: '-in' | '-out', content = ''): Promise<string> => {
  const program = findProgram('xclip');
  if (!program) throw new Error('Clipboard is not available. Install "xclip".');
  // Nobody reads what the writing one says: the copy that it leaves behind would keep the pipe open.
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
    if (code === null) throw new Error('The clipboard does not answer.');
    return read;
  } finally {
    clearTimeout(tooLate);
  }
};

/**
 * Under X11 a copied text lives in the program that offers it. So `xclip` leaves one of its kind behind, which ends when
 * something else is copied, and may outlive the Studio.
 */
export const systemClipboard: Clipboard = {
  isAvailable: () => findProgram('xclip') !== undefined,
  write: async (content) => {
    await reach('-in', content);
  },
  read: () => reach('-out'),
};
