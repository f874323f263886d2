/*
 * Draws the header of the panel and turns its buttons into actions on the shared teleprompter
 * store. Selecting a script, adding one, opening a file and going back to reading are passed to
 * `askBeforeLeaving` as callbacks, so that it decides when they run. A chosen file goes from the
 * hidden input through `openFile` and `openScriptFile` to `addScript`, and a notice tells the user
 * when that fails or the text was shortened. The same header takes the pointer presses that drag
 * the panel.
 */
import { ChevronDown, FileUp, MonitorUp, Pencil, Plus, X } from 'lucide-react';
import { type PointerEvent, useRef } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Icon, IconButton, useMenu } from '../../../ui';
import { useNotices, useStore } from '../../runtime';
import { activeScriptOf, editedScriptOf, isFull, useTeleprompter } from '../createTeleprompter';
import { openScriptFile } from '../openScriptFile';
import { LONGEST_TEXT, MOST_SCRIPTS } from '../scripts';
import type { useScriptQuestions } from './useScriptQuestions';

const FULL = `Keeping up to ${MOST_SCRIPTS} scripts. Delete one to add another.`;
/**
 * The file dialog uses this list only as a filter, which the user can usually switch off. That is
 * why `openFile` still has to handle a picture or another binary file.
 */
const FILE_TYPES = '.txt,.md,.markdown,text/plain,text/markdown';

type HeadProps = {
  onMove: (press: PointerEvent) => void;
  onOpenPresenter: () => void;
} & Pick<ReturnType<typeof useScriptQuestions>, 'askBeforeLeaving' | 'askToSelect'>;

/** The name of the script, and the buttons that select, add and edit scripts. */
export const PanelHead = ({ onMove, onOpenPresenter, askBeforeLeaving, askToSelect }: HeadProps) => {
  const teleprompter = useTeleprompter();
  const { state, addScript } = teleprompter;
  const { showNoticeModal } = useNotices().actions;
  const scripts = useStore(state, (known) => known.scripts);
  // While a script is edited, the header names that one. Otherwise it names the active script. The
  // same value sets the check mark in the menu, and without it the pencil is disabled unless an
  // editor is open.
  const shown = useStore(state, (known) => editedScriptOf(known) ?? activeScriptOf(known));
  const draft = useStore(state, (known) => known.draft);
  const hasAll = useStore(state, isFull);
  const fileInput = useRef<HTMLInputElement>(null);
  const isEditing = draft !== undefined;

  const addEmpty = () => {
    // A second press stays in the empty script that the first one has added.
    if (!draft || draft.name || draft.text) addScript({ name: '', text: '' });
  };
  // Each failure ends with a notice and leaves the scripts as they were. A file that was too long
  // is different: its beginning is added first, and the notice then says that the rest is missing.
  const openFile = async (file: File) => {
    const refuse = (title: string, text: string) => showNoticeModal({ title, text });
    // Two failures have to stay apart here. A file that cannot be read rejects and becomes `null`,
    // while one that was read but is not UTF-8 text gives `undefined`. The strict check for `null`
    // must therefore come before the check for a missing result.
    const opened = await openScriptFile(file).catch(() => null);
    if (opened === null) return refuse('The file cannot be read', `“${file.name}” could not be opened.`);
    if (!opened)
      return refuse(
        'This is not a text file',
        `“${file.name}” cannot be read as text. Save it as plain text (UTF-8) and open it again.`,
      );
    // Reading the file takes time, and scripts may have been added meanwhile. So the limit is
    // checked on the current state and not on `hasAll`, which belongs to the render in which the
    // file was chosen.
    if (isFull(state.getState())) return refuse('The file was not opened', FULL);
    addScript({ name: opened.name, text: opened.text });
    if (opened.isCut)
      refuse('The script is too long', `Only the first ${LONGEST_TEXT} characters of “${file.name}” were opened.`);
  };

  const picker = useMenu(
    'Saved scripts',
    scripts.map((script) => ({
      label: script.name,
      isChecked: script.id === shown?.id,
      isOneOfSeveral: true,
      // Two steps: `askBeforeLeaving` gets the first say about the open editor, and `askToSelect`
      // is called only from its callback.
      onSelect: () => askBeforeLeaving(() => askToSelect(script)),
    })),
  );

  return (
    <>
      <header className="prompter__head" onPointerDown={onMove}>
        <h2>Teleprompter</h2>
        <button
          type="button"
          className="btn btn--quiet prompter__picker"
          disabled={scripts.length === 0}
          {...picker.buttonProps}
        >
          <span className="cut" dir="auto">
            {shown?.name ?? 'No scripts yet'}
          </span>
          <Icon of={ChevronDown} />
        </button>
        <span className="grow" />
        <IconButton
          icon={Plus}
          label="New script"
          data-tip={hasAll ? FULL : 'New script'}
          disabled={hasAll}
          onClick={() => askBeforeLeaving(addEmpty)}
        />
        {readStudioCapabilities().programMonitorWindow && (
          <IconButton
            icon={MonitorUp}
            label="Open the presenter screen"
            data-tip="Open the script on its own screen, so it can be moved to another display"
            onClick={onOpenPresenter}
          />
        )}
        <IconButton
          icon={FileUp}
          label="Open a script file"
          data-tip={hasAll ? FULL : 'Open a text file from this computer'}
          disabled={hasAll}
          onClick={() => askBeforeLeaving(() => fileInput.current?.click())}
        />
        <input
          ref={fileInput}
          type="file"
          hidden
          accept={FILE_TYPES}
          onChange={({ currentTarget }) => {
            // The file must be taken out before the value is cleared, because clearing also
            // empties the input's list. The list is empty too if nothing was chosen, and then
            // `file` is undefined.
            const [file] = currentTarget.files ?? [];
            // The same file can be chosen again.
            currentTarget.value = '';
            if (file) openFile(file);
          }}
        />
        <IconButton
          icon={Pencil}
          label={isEditing ? 'Back to reading' : 'Edit this script'}
          isLit={isEditing}
          disabled={!shown && !isEditing}
          onClick={() => (isEditing ? askBeforeLeaving(teleprompter.leaveEditor) : teleprompter.editScript())}
        />
        <IconButton icon={X} label="Close teleprompter" onClick={teleprompter.close} />
      </header>
      {picker.menu}
    </>
  );
};
