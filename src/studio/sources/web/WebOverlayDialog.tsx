/*
 * Edits the settings of one web overlay, new or existing, in a form that holds its own copy of the
 * values. Each change goes into that copy and out through `onTyped`, so the owner can keep what
 * was typed. Nothing reaches the overlay until `submit` passes the complete values to `onSubmit`,
 * whose answer either closes the dialog or shows a message in it. Because the copy is made once,
 * the owner has to give a new key to start with other values.
 */
import { useState } from 'react';
import { Button, Checkbox, NumberField, SourceDialogShell, TextField, useIsShown } from '../../../ui';
import type { WebSource } from '../../composition';
import type { WebOverlayDraft } from '../openDialog';

type WebOverlayDialogProps = {
  editing?: WebSource;
  /** The first values of the dialog, in place of the overlay's own. */
  draft?: WebOverlayDraft;
  /**
   * Gets the complete set of values after each change, not just the field that changed, so the
   * owner can store it as it comes.
   */
  onTyped: (values: WebOverlayDraft) => void;
  /** Other scenes show the same page. */
  isShared?: boolean;
  /** `isWanted` returns false once the operator has closed the dialog. */
  onSubmit: (
    values: WebOverlayDraft,
    how: { isWanted: () => boolean; isInAllScenes: boolean },
  ) => Promise<{ ok: boolean; message?: string }>;
  onReloadNow: () => void;
  onClose: () => void;
};

const EMPTY: WebOverlayDraft = {
  url: '',
  width: 1920,
  height: 1080,
  refreshSeconds: 0,
  reloadOnSceneActivation: false,
  interactive: false,
};

/**
 * Turns the optional fields of a source into definite values for the form: a missing
 * `refreshSeconds` becomes 0, which means no timed refresh, and a missing flag becomes false.
 */
const valuesOf = (source: WebSource): WebOverlayDraft => ({
  url: source.url,
  width: source.width,
  height: source.height,
  refreshSeconds: source.refreshSeconds ?? 0,
  reloadOnSceneActivation: source.reloadOnSceneActivation === true,
  interactive: source.interactive === true,
});

/** Pass the overlay's id as `key`, so that each overlay gets a new dialog. */
export const WebOverlayDialog = (props: WebOverlayDialogProps) => {
  const { editing, draft, isShared, onTyped, onSubmit, onReloadNow, onClose } = props;
  // A draft wins over the saved settings, and `EMPTY` serves a new overlay without a draft. The
  // initializer runs for the first render alone, so a later change of `draft` or `editing` does
  // not reach the fields.
  const [values, setValues] = useState(() => draft ?? (editing ? valuesOf(editing) : EMPTY));
  const [isInAllScenes, setInAllScenes] = useState(false);
  const [error, setError] = useState('');
  const [isBusy, setBusy] = useState(false);
  // An address of nothing but spaces counts as empty. While a submission is running this is false
  // as well, which keeps a second one from starting.
  const canSubmit = values.url.trim() !== '' && !isBusy;
  const isShown = useIsShown();

  // Computes the new values once, so that the form and the owner receive the same object. An error
  // belongs to the values that caused it, so any change clears it.
  const set = (change: Partial<WebOverlayDraft>) => {
    const typed = { ...values, ...change };
    setValues(typed);
    onTyped(typed);
    setError('');
  };
  const submit = async () => {
    // The disabled button does not cover this: Enter in the address field calls `submit` directly.
    if (!canSubmit) return;
    setBusy(true);
    setError('');
    // The address is trimmed just for the submission; the field keeps what was typed. `isShown` is
    // passed as a function, so the receiver can ask again after its own waiting instead of relying
    // on an answer from before it.
    const { ok, message } = await onSubmit({ ...values, url: values.url.trim() }, { isWanted: isShown, isInAllScenes });
    // The operator may have opened another dialog meanwhile.
    if (!isShown()) return;
    // Comes after the check above, because closing from here would otherwise close whichever
    // dialog is open by then. After a failure the form stays with its values, and an empty message
    // gets the general text.
    setBusy(false);
    if (ok) onClose();
    else setError(message || 'That page could not be used.');
  };

  // Enter in the address field submits, except while an input method is composing, when the key
  // belongs to the composition. The choice about all scenes is offered just for a shared page and
  // travels beside the values, so it is not part of the draft given to `onTyped`.
  return (
    <SourceDialogShell
      title={editing ? `Edit ${editing.name || 'web overlay'}` : 'Add a web overlay'}
      description="Show a web page over your picture, such as a scoreboard, a timer or an alert. Its transparent areas stay transparent."
      bodyClassName="web-overlay"
      onClose={onClose}
      foot={
        <>
          {editing && (
            <Button kind="quiet" className="web-overlay__reload" onClick={onReloadNow}>
              Refresh now
            </Button>
          )}
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="main" disabled={!canSubmit} isBusy={isBusy} onClick={submit}>
            {isBusy ? 'Working…' : editing ? 'Save changes' : 'Add overlay'}
          </Button>
        </>
      }
    >
      <TextField
        label="Page address"
        type="url"
        placeholder="https://scores.example.com/board"
        spellCheck={false}
        data-first-focus
        value={values.url}
        onChange={(url) => set({ url })}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && submit()}
      />
      {isShared && <Checkbox label="Change it in all scenes" isChecked={isInAllScenes} onChange={setInAllScenes} />}
      <div className="web-overlay__numbers">
        <NumberField label="Width" min={16} max={3840} value={values.width} onChange={(width) => set({ width })} />
        <NumberField label="Height" min={16} max={2160} value={values.height} onChange={(height) => set({ height })} />
        <NumberField
          label="Refresh (s)"
          min={0}
          max={86_400}
          value={values.refreshSeconds}
          onChange={(refreshSeconds) => set({ refreshSeconds })}
        />
      </div>
      <p className="note">
        The page is drawn in this width and height, then scaled to its box on the canvas. Most overlays are made for
        1920×1080. The address must begin with https. Refresh reloads the page after so many seconds; 0 never does. You
        hear the page while any scene has it. Viewers hear it only with “Computer sound”, or with a display that you
        share with its sound.
      </p>
      <Checkbox
        label="Reload when the scene becomes active"
        isChecked={values.reloadOnSceneActivation}
        onChange={(reloadOnSceneActivation) => set({ reloadOnSceneActivation })}
      />
      <div>
        <Checkbox
          label="Interact with the page"
          isChecked={values.interactive}
          onChange={(interactive) => set({ interactive })}
        />
        <p className="note web-overlay__hint">
          While interaction is on, clicks and scrolling go to the page instead of moving the source. Turn it off to
          position the overlay again. To sign in to the page, choose “Interact” in its menu under Sources. The page
          forgets the sign-in when Studio closes. A sign-in that opens a window of its own does not work.
        </p>
      </div>
      {error && (
        <p className="field__error" role="alert">
          {error}
        </p>
      )}
    </SourceDialogShell>
  );
};
