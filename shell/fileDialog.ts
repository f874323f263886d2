import { once } from 'node:events';
import { homedir } from 'node:os';
import { text } from 'node:stream/consumers';
import { findProgram, startChild } from './children';

export type FileChoice = { title: string; filter: { name: string; extensions: readonly string[] } };
export type FolderChoice = { title: string; startIn: string };
/** `suggested` is a whole path: the folder in which the dialog opens, and the name that it proposes. */
export type FileToSave = FileChoice & { suggested: string };

/** Every desktop brings one of these. Their patterns tell upper from lower case, cameras write ".JPG". */
const patternsOf = ({ extensions }: FileChoice['filter']): string =>
  extensions.flatMap((extension) => [`*.${extension}`, `*.${extension.toUpperCase()}`]).join(' ');

const YAD_WINDOW = ['--width=900', '--height=600', '--center'];

/** The arguments of each program. */
type Dialogs = { zenity: string[]; kdialog: string[]; yad: string[] };

const fileDialogs = ({ title, filter }: FileChoice): Dialogs => ({
  zenity: ['--file-selection', `--title=${title}`, `--file-filter=${filter.name} | ${patternsOf(filter)}`],
  kdialog: ['--title', title, '--getopenfilename', '.', `${filter.name} (${patternsOf(filter)})`],
  yad: ['--file', `--title=${title}`, `--file-filter=${filter.name} | ${patternsOf(filter)}`, ...YAD_WINDOW],
});

/** The closing slash opens the folder; without it the dialog only marks it in its parent. */
const folderDialogs = ({ title, startIn }: FolderChoice): Dialogs => ({
  zenity: ['--file-selection', '--directory', `--title=${title}`, `--filename=${startIn}/`],
  kdialog: ['--title', title, '--getexistingdirectory', startIn],
  yad: ['--file', '--directory', `--title=${title}`, `--filename=${startIn}/`, ...YAD_WINDOW],
});

/** Each asks before it replaces a file. */
const savingDialogs = ({ suggested, ...choice }: FileToSave): Dialogs => {
  const { zenity, yad } = fileDialogs(choice);
  const saving = ['--save', '--confirm-overwrite', `--filename=${suggested}`];
  const { title, filter } = choice;
  return {
    zenity: [...zenity, ...saving],
    kdialog: ['--title', title, '--getsavefilename', suggested, `${filter.name} (${patternsOf(filter)})`],
    yad: [...yad, ...saving],
  };
};

/** The button, and for the last one also the window's own ways to close it. */
const CLOSED = [1, 252];

const ask = async (dialogs: Dialogs): Promise<string | undefined> => {
  const [program, given] =
    Object.entries(dialogs)
      .map(([name, itsArguments]) => [findProgram(name), itsArguments] as const)
      .find(([found]) => found) ?? [];
  if (!program || !given) throw new Error('This computer has no program that shows a file dialog. Install "zenity".');
  const dialog = startChild(program, given, { cwd: homedir(), stdio: ['ignore', 'pipe', 'ignore'] });
  const [output, [code]] = await Promise.all([dialog.stdout ? text(dialog.stdout) : '', once(dialog, 'exit')]);
  if (code === 0) return output.replace(/\n$/, '') || undefined;
  if (CLOSED.includes(code)) return undefined;
  throw new Error('The file dialog could not be opened.');
};

/** The desktop's own dialog. Nothing when it was closed without choosing. */
export const chooseFile = (choice: FileChoice): Promise<string | undefined> => ask(fileDialogs(choice));

/** The same for a folder; a new one can be made in the dialog. */
export const chooseFolder = (choice: FolderChoice): Promise<string | undefined> => ask(folderDialogs(choice));

/** Where a new file goes. */
export const chooseFileToSave = (choice: FileToSave): Promise<string | undefined> => ask(savingDialogs(choice));
