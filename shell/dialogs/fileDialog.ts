import { askInDialog, type Dialogs } from './desktopDialog';

type Filter = { name: string; extensions: readonly string[] };
/** `otherFilters` can be chosen in the dialog in place of the first one. */
export type FileChoice = { title: string; filter: Filter; otherFilters?: readonly Filter[] };
export type FolderChoice = { title: string; startIn: string };
/** `suggested` is a whole path: the folder in which the dialog opens, and the name that it proposes. */
export type FileToSave = FileChoice & { suggested: string };

/** The programs' patterns tell upper from lower case, cameras write ".JPG". */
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

const choose = async (dialogs: Dialogs): Promise<string | undefined> =>
  (await askInDialog(dialogs))?.output || undefined;

/** The desktop's own dialog. Nothing when it was closed without choosing. */
export const chooseFile = (choice: FileChoice): Promise<string | undefined> => choose(fileDialogs(choice));

/** The same for a folder; a new one can be made in the dialog. */
export const chooseFolder = (choice: FolderChoice): Promise<string | undefined> => choose(folderDialogs(choice));

/** Where a new file goes. */
export const chooseFileToSave = (choice: FileToSave): Promise<string | undefined> => choose(savingDialogs(choice));
