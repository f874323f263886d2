/*
 * Assembles the floating panel and decides which of three bodies it shows: the editor while there
 * is a draft, otherwise the reading view, or a hint if there are no scripts. The header and the
 * controls stay around all three. The outer component mounts the panel only while it is open, so
 * its frame is loaded again at each opening.
 */
import './panel.css';
import { FileUp, Plus } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Icon, useEscapeToClose, useFocusReturn } from '../../../ui';
import { useStore } from '../../runtime';
import { useTeleprompter } from '../createTeleprompter';
import { ReadingView } from '../reading/ReadingView';
import { PanelHead } from './PanelHead';
import { ReadingControls } from './ReadingControls';
import { ScriptEditor } from './ScriptEditor';
import { useFrame } from './useFrame';
import { usePageKeys, useReadingKeys } from './useReadingKeys';
import { useScriptQuestions } from './useScriptQuestions';

type PanelProps = { onOpenPresenter: () => void };

const OpenPanel = ({ onOpenPresenter }: PanelProps) => {
  const teleprompter = useTeleprompter();
  const draft = useStore(teleprompter.state, (state) => state.draft);
  const hasScripts = useStore(teleprompter.state, ({ scripts }) => scripts.length > 0);
  const { askToDelete, question, ...questions } = useScriptQuestions();
  const panel = useRef<HTMLElement>(null);
  const frame = useFrame(panel);
  // A new draft with an empty name and text still counts as editing, so only `undefined` means
  // reading.
  const isEditing = draft !== undefined;

  useReadingKeys(panel, !isEditing);
  useFocusReturn(panel);
  // Gives the panel the focus, so that its keys work at once, even after editing.
  useEffect(() => {
    // Skipped while editing, because the focus then belongs to the editor's fields.
    if (!isEditing) panel.current?.focus({ preventScroll: true });
  }, [isEditing]);
  useEscapeToClose(true, teleprompter.close, {
    // Escape closes the panel only while the focus is inside it. Before the element exists, the
    // answer is no.
    isActive: () => panel.current?.contains(document.activeElement) ?? false,
  });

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
      <PanelHead onMove={frame.move} onOpenPresenter={onOpenPresenter} {...questions} />
      {draft ? (
        <ScriptEditor draft={draft} onDelete={askToDelete} />
      ) : hasScripts ? (
        <ReadingView teleprompter={teleprompter} label="Script" />
      ) : (
        <p className="prompter__empty">
          No script yet. Use <Icon of={Plus} /> to write one, or <Icon of={FileUp} /> to open a text file.
        </p>
      )}
      <ReadingControls isEditing={isEditing} />
      <i className="prompter__grip" onPointerDown={frame.resize} />
      {question}
    </section>
  );
};

/** Floats over the whole workspace. */
export const TeleprompterPanel = (props: PanelProps) => {
  const isOpen = useStore(useTeleprompter().state, (state) => state.isOpen);
  // Called out here and not in `OpenPanel`, so that the page keys still work for a presented
  // script while the panel is closed.
  usePageKeys();
  return isOpen && <OpenPanel {...props} />;
};
