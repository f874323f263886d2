import { askInDialog, type Dialogs } from './desktopDialog';

type Filter = { name: string; extensions: readonly string[] };
/** The dialog can also use one of `otherFilters` instead of `filter`. */
export type FileChoice = { title: string; filter: Filter; otherFilters?: readonly Filter[] };
export type FolderChoice = { title: string; startIn: string };
/** `suggested` is a complete path: the folder in which the dialog opens, and the proposed name. */
export type FileToSave = FileChoice & { suggested: string };

/** The dialog programs' patterns are case-sensitive, and cameras write ".JPG". */
const patternsOf = ({ extensions }: Filter): string =>
  extensions.flatMap((extension) => [`*.${extension}`, `*.${extension.toUpperCase()}`]).join(' ');

const YAD_WINDOW = ['--width=900', '--height=600', '--center'];

const fileDialogs = ({ title, filter, otherFilters = [] }: FileChoice): Dialogs => {
  const filters = [filter, ...otherFilters].map((one) => `--file-filter=${one.name} | ${patternsOf(one)}`);
  return {
    zenity: ['--file-selection', `--title=${title}`, ...filters],
    kdialog: ['--title', title, '--getopenfilename', '.', `${filter.name} (${patternsOf(filter)})`],
    yad: ['--file', `--title=${title}`, ...filters, ...YAD_WINDOW],
  };
};

/** The trailing slash opens the folder. Without it, the dialog only selects it in its parent folder. */
const folderDialogs = ({ title, startIn }: FolderChoice): Dialogs => ({
  zenity: ['--file-selection', '--directory', `--title=${title}`, `--filename=${startIn}/`],
  kdialog: ['--title', title, '--getexistingdirectory', startIn],
  yad: ['--file', '--directory', `--title=${title}`, `--filename=${startIn}/`, ...YAD_WINDOW],
});

/** Each program asks before it replaces a file. */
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

const choose = async (dialogs: Dialogs): Promise<string | undefined> =>
  (await askInDialog(dialogs))?.output || undefined;

/** Opens the desktop's own dialog. `undefined` when it was closed without a choice. */
export const chooseFile = (choice: FileChoice): Promise<string | undefined> => choose(fileDialogs(choice));

/** Does the same for several files. */
export const chooseFiles = async (choice: FileChoice): Promise<string[]> => {
  const { zenity, kdialog, yad } = fileDialogs(choice);
  const chosen = await choose({
    zenity: [...zenity, '--multiple', '--separator=\n'],
    kdialog: [...kdialog, '--multiple', '--separate-output'],
    yad: [...yad, '--multiple', '--separator=\n'],
  });
  return chosen?.split('\n').filter(Boolean) ?? [];
};

/** Does the same for a folder. The dialog can create a new one. */
export const chooseFolder = (choice: FolderChoice): Promise<string | undefined> => choose(folderDialogs(choice));

/** Asks where to save a new file. */
export const chooseFileToSave = (choice: FileToSave): Promise<string | undefined> => choose(savingDialogs(choice));
