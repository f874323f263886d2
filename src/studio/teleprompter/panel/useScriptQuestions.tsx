/*
 * Holds at most one open question and renders it as a modal. Each ask function reads the current
 * state when it is called, then either runs its action at once or stores that action with the
 * texts of the dialog. Confirming runs the stored action, and cancelling drops it. The component
 * that calls the hook has to render `question`, or nobody can answer.
 */
import { useState } from 'react';
import { AppModal } from '../../../ui';
import { activeScriptOf, editedScriptOf, useTeleprompter } from '../createTeleprompter';
import { normalizeScriptName, type Script } from '../scripts';

/** A question, and the action that needs it. */
type Asked = { title: string; text: string; acceptText: string; proceed: () => void };

/** Asks before unsaved changes or a script are deleted, and before a speaker loses the text that they are reading. */
export const useScriptQuestions = () => {
  const { state, deleteScript, interruptsSpeaker, selectScript } = useTeleprompter();
  const [asked, setAsked] = useState<Asked>();

  /** Proceeds at once if there are no unsaved changes. */
  const askBeforeLeaving = (proceed: () => void) => {
    const { draft } = state.getState();
    const saved = editedScriptOf(state.getState());
    const name = normalizeScriptName(draft?.name ?? '');
    // Without a saved script, the draft is compared with an empty text and the default name, so a
    // new script that is still blank is left without a question.
    if (!draft || (draft.text === (saved?.text ?? '') && name === (saved?.name ?? normalizeScriptName(''))))
      return proceed();
    setAsked({
      title: 'Discard your changes?',
      text: `You will lose your changes to “${saved?.name ?? name}”.`,
      acceptText: 'Discard',
      proceed,
    });
  };
  const askToSelect = ({ id, name }: Script) => {
    if (!interruptsSpeaker(id)) return selectScript(id);
    setAsked({
      title: 'Change the speaker’s screen?',
      text: `It is in the middle of “${activeScriptOf(state.getState())?.name}”. “${name}” starts there from the top.`,
      acceptText: 'Change',
      proceed: () => selectScript(id),
    });
  };
  const askToDelete = () => {
    const { draft } = state.getState();
    if (!draft) return;
    const saved = editedScriptOf(state.getState());
    const proceed = () => deleteScript(draft.id);
    // Both texts must be blank: a draft that was emptied still asks while its saved script has
    // words.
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
        // Closes first, so that a question raised by the action itself would not be closed along
        // with this one.
        setAsked(undefined);
        asked.proceed();
      }}
    />
  );
  return { askBeforeLeaving, askToSelect, askToDelete, question };
};
