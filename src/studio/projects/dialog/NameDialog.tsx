/*
 * Asks for one name in a form and closes when the caller's function reports success. After a
 * refusal it stays open with the typed text and shows the error from the projects store.
 */
import { type FormEvent, useId, useState } from 'react';
import { useStore } from '../../../store';
import { Button, Dialog, TextField } from '../../../ui';
import { useProjects } from '../createProjects';
import { LONGEST_NAME } from '../records';

/**
 * Texts and action of one question. Without `name` the field starts empty.
 */
export type NameQuestion = {
  title: string;
  label: string;
  accept: string;
  name?: string;
  hint?: string;
  /** Returns true if it succeeded; then the dialog closes. */
  onName: (name: string) => Promise<boolean>;
};

export const NameDialog = ({ question, onClose }: { question: NameQuestion; onClose: () => void }) => {
  const { title, label, hint, accept, onName } = question;
  const [name, setName] = useState(question.name ?? '');
  const [isBusy, setBusy] = useState(false);
  // The store's error may come from an earlier operation, so it is shown only after an attempt
  // made here has failed.
  const [isRefused, setRefused] = useState(false);
  const error = useStore(useProjects().store, (state) => state.error);
  // The accept button stands in the dialog's foot, outside the form, and submits it through this
  // id.
  const formId = useId();
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Also stops a second submit while the first is still waiting.
    if (isBusy || !name.trim()) return;
    setBusy(true);
    // Passed on as typed; the project actions trim or clean it.
    const isDone = await onName(name);
    setBusy(false);
    setRefused(!isDone);
    if (isDone) onClose();
  };
  return (
    <Dialog
      title={title}
      className="projects__name"
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="main" type="submit" form={formId} disabled={!name.trim()} isBusy={isBusy}>
            {accept}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField
          label={label}
          hint={hint}
          value={name}
          maxLength={LONGEST_NAME}
          autoFocus
          error={(isRefused && error) || undefined}
          onChange={setName}
        />
      </form>
    </Dialog>
  );
};
