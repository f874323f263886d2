import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from '../processes/children';

/** Every desktop brings one of these programs. Each takes arguments of its own. */
export type Dialogs = { zenity: string[]; kdialog: string[]; yad: string[] };

const find = (dialogs: Dialogs): [program: string, given: string[]] | undefined => {
  for (const [name, given] of Object.entries(dialogs)) {
    const program = findProgram(name);
    if (program) return [program, given];
  }
  return undefined;
};

/** The button, and for the last one also the window's own ways to close it. */
const CLOSED = [1, 252];

/** Waits for the person. What they have chosen is in `output`; nothing when they have closed the dialog. */
export const askInDialog = async (dialogs: Dialogs): Promise<{ output: string } | undefined> => {
  const [program, given] = find(dialogs) ?? [];
  if (!program || !given) throw new Error('This computer has no program that shows dialogs. Install "zenity".');
  const dialog = startChild(program, given, { cwd: homedir(), stdio: ['ignore', 'pipe', 'ignore'] });
  const [output, [code]] = await Promise.all([dialog.stdout ? text(dialog.stdout) : '', once(dialog, 'exit')]);
  if (code === 0) return { output: output.replace(/\n$/, '') };
  if (CLOSED.includes(code)) return undefined;
  throw new Error('The dialog could not be opened.');
};

/** Waits for nobody: the dialog stays when this program ends. */
export const leaveDialog = (dialogs: Dialogs): void => {
  const [program, given] = find(dialogs) ?? [];
  if (!program || !given) return;
  spawn(program, given, { cwd: homedir(), stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref();
};
