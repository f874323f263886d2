import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from '../processes/children';

/** Arguments for each of the dialog programs. Every desktop comes with one of them. */
export type Dialogs = { zenity: string[]; kdialog: string[]; yad: string[] };

const find = (dialogs: Dialogs): [program: string, given: string[]] | undefined => {
  for (const [name, given] of Object.entries(dialogs)) {
    const program = findProgram(name);
    if (program) return [program, given];
  }
  return undefined;
};

/** Exit codes: the cancel button, and for yad also closing the window in other ways. */
const CLOSED = [1, 252];

/** Waits for the answer, which is in `output`; `undefined` when the dialog was closed. */
export const askInDialog = async (dialogs: Dialogs): Promise<{ output: string } | undefined> => {
  const [program, given] = find(dialogs) ?? [];
  if (!program || !given) throw new Error('This computer has no program that shows dialogs. Install "zenity".');
  const dialog = startChild(program, given, { cwd: homedir(), stdio: ['ignore', 'pipe', 'ignore'] });
  const [output, [code]] = await Promise.all([dialog.stdout ? text(dialog.stdout) : '', once(dialog, 'exit')]);
  if (code === 0) return { output: output.replace(/\n$/, '') };
  if (CLOSED.includes(code)) return undefined;
  throw new Error('The dialog could not be opened.');
};

/** Does not wait: the dialog stays open when this program ends. */
export const leaveDialog = (dialogs: Dialogs): void => {
  const [program, given] = find(dialogs) ?? [];
  if (!program || !given) return;
  spawn(program, given, { cwd: homedir(), stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref();
};
