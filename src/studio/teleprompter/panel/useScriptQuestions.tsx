import { useState } from 'react';
import { AppModal } from '../../../ui';
import { editedScriptOf, useTeleprompter } from '../createTeleprompter';
import { normalizeScriptName } from '../scripts';

/** What would be lost, and what was asked for. */
type Asked = { title: string; text: string; acceptText: string; proceed: () => void };

/** Before typed words or a script are thrown away. */
export const useScriptQuestions = () => {
  const { state, deleteScript } = useTeleprompter();
  const [asked, setAsked] = useState<Asked>();

  /** At once when nothing is lost. */
  const askBeforeLeaving = (proceed: () => void) => {
    const { draft } = state.getState();
    const saved = editedScriptOf(state.getState());
    const name = normalizeScriptName(draft?.name ?? '');
    if (!draft || (draft.text === (saved?.text ?? '') && name === (saved?.name ?? normalizeScriptName(''))))
      return proceed();
    setAsked({
      title: 'Discard your changes?',
      text: `What you have changed in “${saved?.name ?? name}” is not saved.`,
      acceptText: 'Discard',
      proceed,
    });
  };
  const askToDelete = () => {
    const { draft } = state.getState();
    if (!draft) return;
    const saved = editedScriptOf(state.getState());
    const proceed = () => deleteScript(draft.id);
    if (!saved?.text.trim() && !draft.text.trim()) return proceed();
    const text = `“${saved?.name ?? normalizeScriptName(draft.name)}” will be removed from this computer. This cannot be undone.`;
    setAsked({ title: 'Delete script?', text, acceptText: 'Delete', proceed });
  };

  const question = asked && (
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
  );
  return { askBeforeLeaving, askToDelete, question };
};
