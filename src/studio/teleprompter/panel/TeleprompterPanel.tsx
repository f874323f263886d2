import './panel.css';
import { ChevronDown, FileUp, MonitorUp, Pencil, Plus, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { AppModal, Icon, IconButton, useEscapeToClose, useFocusReturn, useMenu } from '../../../ui';
import { useNotices, useStore } from '../../runtime';
import { activeScriptOf, isFull, useTeleprompter } from '../createTeleprompter';
import { openScriptFile } from '../openScriptFile';
import { ReadingView } from '../reading/ReadingView';
import { LONGEST_TEXT, MOST_SCRIPTS, newScriptId, normalizeScriptName } from '../scripts';
import { ReadingControls } from './ReadingControls';
import { type Draft, ScriptEditor } from './ScriptEditor';
import { useFrame } from './useFrame';
import { useReadingKeys } from './useReadingKeys';

const FULL = `Keeping up to ${MOST_SCRIPTS} scripts. Delete one to add another.`;
const FILE_TYPES = '.txt,.md,.markdown,text/plain,text/markdown';

/** What would be lost, and what was asked for. */
type Asked = { title: string; text: string; acceptText: string; proceed: () => void };

type PanelProps = { onOpenPresenter: () => void };
type OpenProps = PanelProps & { draft: Draft | undefined; setDraft: (draft: Draft | undefined) => void };

const OpenPanel = ({ draft, setDraft, onOpenPresenter }: OpenProps) => {
  const teleprompter = useTeleprompter();
  const { showNoticeModal } = useNotices().actions;
  const scripts = useStore(teleprompter.state, (state) => state.scripts);
  const active = useStore(teleprompter.state, activeScriptOf);
  const hasAll = useStore(teleprompter.state, isFull);
  const [asked, setAsked] = useState<Asked>();
  const panel = useRef<HTMLElement>(null);
  const fileInput = useRef<HTMLInputElement>(null);
  const frame = useFrame(panel);
  const isEditing = draft !== undefined;

  useReadingKeys(panel, !isEditing);
  useFocusReturn(panel);
  // So that its keys work at once, also after the editor.
  useEffect(() => {
    if (!isEditing) panel.current?.focus({ preventScroll: true });
  }, [isEditing]);
  useEscapeToClose(true, teleprompter.close, {
    isActive: () => panel.current?.contains(document.activeElement) ?? false,
  });

  const isChanged =
    draft !== undefined &&
    (draft.text !== (active?.text ?? '') ||
      normalizeScriptName(draft.name) !== (active?.name ?? normalizeScriptName('')));
  /** At once when nothing is lost. */
  const leaveEditor = (proceed: () => void) => {
    if (!isChanged) return proceed();
    setAsked({
      title: 'Discard your changes?',
      text: `What you have changed in “${active?.name ?? normalizeScriptName(draft.name)}” is not saved.`,
      acceptText: 'Discard',
      proceed,
    });
  };
  const edit = () => {
    if (!active) return;
    teleprompter.setPlaying(false);
    setDraft({ name: active.name, text: active.text });
  };
  const add = (script: Draft) => {
    teleprompter.saveScript({ id: newScriptId(), ...script });
    setDraft(script);
  };
  const addEmpty = () => {
    // A second press finds the script that the first one has made.
    if (draft && !draft.name && !draft.text) return;
    teleprompter.setPlaying(false);
    add({ name: '', text: '' });
  };
  const openFile = async (file: File) => {
    const refuse = (title: string, text: string) => showNoticeModal({ title, text });
    const opened = await openScriptFile(file).catch(() => null);
    if (opened === null) return refuse('The file cannot be read', `“${file.name}” could not be opened.`);
    if (!opened) return refuse('This is no text file', `“${file.name}” holds no text in UTF-8.`);
    if (isFull(teleprompter.state.getState())) return refuse('The file was not opened', FULL);
    add({ name: opened.name, text: opened.text });
    if (opened.isCut)
      refuse('The script is too long', `Only its first ${LONGEST_TEXT} characters were opened from “${file.name}”.`);
  };
  const save = () => {
    if (!draft) return;
    teleprompter.saveScript({ id: active?.id ?? newScriptId(), ...draft });
    setDraft(undefined);
  };
  const remove = () => {
    if (!active) return;
    const proceed = () => {
      teleprompter.deleteScript(active.id);
      setDraft(undefined);
    };
    if (!active.text.trim() && !draft?.text.trim()) return proceed();
    const text = `“${active.name}” will be removed from this computer. This cannot be undone.`;
    setAsked({ title: 'Delete script?', text, acceptText: 'Delete', proceed });
  };

  const picker = useMenu(
    'Saved scripts',
    scripts.map(({ id, name }) => ({
      label: name,
      isChecked: id === active?.id,
      isOneOfSeveral: true,
      onSelect: () =>
        leaveEditor(() => {
          teleprompter.selectScript(id);
          setDraft(undefined);
        }),
    })),
  );

  return (
    <section
      ref={panel}
      className="panel panel--float prompter"
      role="dialog"
      aria-label="Teleprompter"
      tabIndex={-1}
      style={frame.style}
      data-escape-passive
    >
      <header className="prompter__head" onPointerDown={frame.move}>
        <h2>Teleprompter</h2>
        <button
          type="button"
          className="btn btn--quiet prompter__picker"
          disabled={scripts.length === 0}
          {...picker.buttonProps}
        >
          <span className="cut">{active?.name ?? 'No scripts yet'}</span>
          <Icon of={ChevronDown} />
        </button>
        <span className="grow" />
        <IconButton
          icon={Plus}
          label="New script"
          data-tip={hasAll ? FULL : 'New script'}
          disabled={hasAll}
          onClick={() => leaveEditor(addEmpty)}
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
          onClick={() => leaveEditor(() => fileInput.current?.click())}
        />
        <input
          ref={fileInput}
          type="file"
          hidden
          accept={FILE_TYPES}
          onChange={({ currentTarget }) => {
            const [file] = currentTarget.files ?? [];
            // The same file can be chosen again.
            currentTarget.value = '';
            if (file) openFile(file);
          }}
        />
        <IconButton
          icon={Pencil}
          label={isEditing ? 'Back to reading' : 'Edit this script'}
          isOn={isEditing}
          disabled={!active && !isEditing}
          onClick={() => (isEditing ? leaveEditor(() => setDraft(undefined)) : edit())}
        />
        <IconButton icon={X} label="Close teleprompter" onClick={teleprompter.close} />
      </header>
      {picker.menu}
      {draft ? (
        <ScriptEditor draft={draft} onChange={setDraft} onDelete={active && remove} onSave={save} />
      ) : scripts.length > 0 ? (
        <ReadingView label="Script" />
      ) : (
        <p className="prompter__empty">
          No script yet. Use <Icon of={Plus} /> to write one, or <Icon of={FileUp} /> to open a text file.
        </p>
      )}
      <ReadingControls isEditing={isEditing} />
      <i className="prompter__grip" onPointerDown={frame.resize} />
      {asked && (
        <AppModal
          open
          {...asked}
          declineText="Keep"
          acceptKind="danger"
          onCancel={() => setAsked(undefined)}
          onConfirm={() => {
            setAsked(undefined);
            asked.proceed();
          }}
        />
      )}
    </section>
  );
};

/** Floats over the whole workspace. What is being typed stays while it is closed. */
export const TeleprompterPanel = (props: PanelProps) => {
  const isOpen = useStore(useTeleprompter().state, (state) => state.isOpen);
  const [draft, setDraft] = useState<Draft>();
  return isOpen && <OpenPanel {...props} draft={draft} setDraft={setDraft} />;
};
