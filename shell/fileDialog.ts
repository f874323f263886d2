import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from './children';

export type FileChoice = { title: string; filter: { name: string; extensions: readonly string[] } };

/** Every desktop brings one of these. Their patterns tell upper from lower case, cameras write ".JPG". */
const patternsOf = ({ extensions }: FileChoice['filter']): string =>
  extensions.flatMap((extension) => [`*.${extension}`, `*.${extension.toUpperCase()}`]).join(' ');

const DIALOGS: Record<string, (choice: FileChoice) => string[]> = {
  zenity: ({ title, filter }) => [
    ...['--file-selection', `--title=${title}`, `--file-filter=${filter.name} | ${patternsOf(filter)}`],
  ],
  kdialog: ({ title, filter }) => [
    ...['--title', title, '--getopenfilename', '.', `${filter.name} (${patternsOf(filter)})`],
  ],
  yad: ({ title, filter }) => [
    ...['--file', `--title=${title}`, `--file-filter=${filter.name} | ${patternsOf(filter)}`],
    ...['--width=900', '--height=600', '--center'],
  ],
};
/** The button, and for the last one also the window's own ways to close it. */
const CLOSED = [1, 252];

/** The desktop's own dialog. Nothing when it was closed without choosing. */
export const chooseFile = async (choice: FileChoice): Promise<string | undefined> => {
  const [name, program] =
    Object.keys(DIALOGS)
      .map((known) => [known, findProgram(known)] as const)
      .find(([, found]) => found) ?? [];
  const given = name && DIALOGS[name]?.(choice);
  if (!program || !given) throw new Error('This computer has no program that shows a file dialog. Install "zenity".');
  const dialog = startChild(program, given, { cwd: homedir(), stdio: ['ignore', 'pipe', 'ignore'] });
  const [output, [code]] = await Promise.all([dialog.stdout ? text(dialog.stdout) : '', once(dialog, 'exit')]);
  if (code === 0) return output.replace(/\n$/, '') || undefined;
  if (CLOSED.includes(code)) return undefined;
  throw new Error('The file dialog could not be opened.');
};
