/*
 * Shows an error without waiting for it, or asks a yes-or-no question and waits, wording both for
 * each of the three dialog programs.
 */
import { askInDialog, leaveDialog } from './desktopDialog';

export type Message = { title: string; text: string };
export type Question = Message & { yes: string; no: string };

const YAD_WINDOW = ['--no-markup', '--width=480', '--fixed', '--center', '--borders=16'];

/** Shows an error that stays readable after the program has ended. */
export const showError = ({ title, text }: Message): void =>
  leaveDialog({
    zenity: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`, '--width=480'],
    kdialog: ['--title', title, '--error', text],
    yad: [`--title=${title}`, `--text=${text}`, '--image=dialog-error', '--button=Close:0', ...YAD_WINDOW],
  });

/** Closing the dialog counts as "no". */
export const askQuestion = async ({ title, text, yes, no }: Question): Promise<boolean> => {
  const labels = [`--ok-label=${yes}`, `--cancel-label=${no}`];
  // The number after the colon becomes yad's exit code: 0 counts as an answer, 1 as closed.
  const buttons = [`--button=${no}:1`, `--button=${yes}:0`];
  const answer = await askInDialog({
    zenity: ['--question', '--no-markup', `--title=${title}`, `--text=${text}`, '--width=480', ...labels],
    kdialog: ['--title', title, '--yes-label', yes, '--no-label', no, '--yesno', text],
    yad: [`--title=${title}`, `--text=${text}`, '--image=dialog-question', ...buttons, ...YAD_WINDOW],
  });
  // "Yes" prints nothing, but still gives `{ output: '' }`, which is not undefined. Any unexpected
  // exit code rejects instead of counting as "no".
  return answer !== undefined;
};
