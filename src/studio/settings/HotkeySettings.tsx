/*
 * Lists the hotkey actions by category and lets the user record, clear or reset their key
 * combinations. A press on a row's button starts recording for that action; the keydown events on
 * the same button then go through capture, which cancels, waits, refuses or binds. A change is
 * saved first and then reaches the state through finish, which also ends recording and sets the
 * status message. The replay length is a separate stored value that shares only the message line.
 */
import { type KeyboardEvent, useState } from 'react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { AppModal, Button, Chip, Segments } from '../../ui';
import { REPLAY_LENGTHS, readReplaySeconds, writeReplaySeconds } from '../recording';
import {
  type HotkeyAction,
  type HotkeyActionId,
  type HotkeyBindings,
  hotkeyComboOf,
  hotkeyConflict,
  hotkeyDisplayLabel,
  isBindableHotkey,
  listHotkeyActions,
  loadHotkeyBindings,
  reservedShortcutReason,
  resetHotkeyBindings,
  saveHotkeyBindings,
} from '../workspace';

/**
 * The keys are compared with each action's category, and their order is the order of the sections.
 * An action with a category that is not a key here would not be drawn.
 */
const CATEGORIES = { Canvas: 'Canvas editing', Production: 'Production', Workspace: 'Workspace and windows' } as const;

/** These belong to what has the focus, so they cannot be changed. */
const FIXED_KEYS = [
  { label: 'Move the selected source', description: 'With Shift, ten times as far.', keys: '← ↑ → ↓' },
  { label: 'Move a scene', description: 'While its row in Scenes has the focus.', keys: 'Alt + ↑ ↓' },
];

/**
 * The empty last span stands where the other rows have their Clear button, which keeps the columns
 * aligned.
 */
const FixedKeys = ({ label, description, keys }: (typeof FIXED_KEYS)[number]) => (
  <div className="setting setting--hotkey">
    <div>
      <p>{label}</p>
      <p className="note">{description}</p>
    </div>
    <span className="setting__keys note">{keys}</span>
    <span />
  </div>
);

/**
 * Collects the actions whose capability is absent in this runtime. Their rows get a "Desktop only"
 * chip but can still be given keys.
 */
const readDesktopOnly = (): readonly HotkeyActionId[] => {
  const { localRecording, replayClipExport } = readStudioCapabilities();
  const missing: HotkeyActionId[] = [];
  if (!localRecording) missing.push('toggle-recording');
  if (!replayClipExport) missing.push('save-replay');
  return missing;
};

/** Says why this action cannot have these keys, or returns undefined if it can. */
const refusalOf = (bindings: HotkeyBindings, id: HotkeyActionId, combination: string): string | undefined => {
  // The checks run from general to specific and the first refusal wins, so a bare letter gets the
  // modifier advice even if another action holds it.
  if (!isBindableHotkey(combination))
    return 'Use at least one modifier key, or choose an F-key, so typing never runs an action.';
  const reserved = reservedShortcutReason(combination);
  if (reserved) return reserved;
  // No holder makes the expression below undefined, which means the keys are accepted.
  const holder = hotkeyConflict(bindings, id, combination);
  return holder && `${hotkeyDisplayLabel(combination)} is already assigned to ${holder.label}. Clear it there first.`;
};

const ReplayLength = ({ onChoose }: { onChoose: (message: string) => void }) => {
  // Kept as a string because the segment values are strings; it is turned back into a number only
  // when written to storage.
  const [seconds, setSeconds] = useState(() => String(readReplaySeconds(window.localStorage)));
  return (
    <Segments
      label="Replay length"
      options={REPLAY_LENGTHS.map((length) => ({ value: String(length), label: `${length}s` }))}
      value={seconds}
      onChange={(chosen) => {
        writeReplaySeconds(window.localStorage, Number(chosen));
        setSeconds(chosen);
        onChoose(`Replays now keep the last ${chosen} seconds.`);
      }}
    />
  );
};

export const HotkeySettings = () => {
  // Passing the loader itself, not its result, makes React call it only for the first render.
  const [bindings, setBindings] = useState(loadHotkeyBindings);
  const [desktopOnly] = useState(readDesktopOnly);
  // The one action that is recording, or undefined. When a button loses the focus it clears this
  // only if it still names that row, so a blur cannot end a recording that has moved to another
  // row.
  const [capturing, setCapturing] = useState<HotkeyActionId>();
  const [message, setMessage] = useState('');
  const [isResetting, setResetting] = useState(false);

  // The single way out of recording. Without a second argument the bindings stay as they are, as
  // when the user cancels.
  const finish = (text: string, next = bindings) => {
    setBindings(next);
    setCapturing(undefined);
    setMessage(text);
  };
  // Does not check the combination, so a caller must pass one that refusalOf accepts, or '' to
  // clear. It saves the full map, not just the changed entry.
  const bind = (id: HotkeyActionId, combination: string, text: string) => {
    const next = { ...bindings, [id]: combination };
    saveHotkeyBindings(next);
    finish(text, next);
  };
  const start = (id: HotkeyActionId) => {
    setCapturing(id);
    // For clear-selection Escape is itself a possible key, so it can't cancel and the hint is left
    // out. Clicking elsewhere still ends the recording.
    setMessage(`Press the new shortcut.${id === 'clear-selection' ? '' : ' Press Escape to cancel.'}`);
  };
  const capture = (event: KeyboardEvent, id: HotkeyActionId) => {
    // Keys pass through untouched unless this row is recording, so Enter and Space can still press
    // the button to start.
    if (capturing !== id) return;
    // While recording, this stops the browser's own action, such as Tab moving the focus or Enter
    // pressing the button again. Stopping propagation keeps the key from handlers further up.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape' && id !== 'clear-selection') return finish('Shortcut capture canceled.');
    const combination = hotkeyComboOf(event);
    // No combination yet, so recording goes on and the next keydown is tried.
    if (!combination) return;
    const refusal = refusalOf(bindings, id, combination);
    // A refusal changes only the message. Recording stays on, so the user can try other keys at
    // once.
    if (refusal) setMessage(refusal);
    else bind(id, combination, `${hotkeyDisplayLabel(combination)} assigned.`);
  };

  const drawRow = ({ id, label, description }: HotkeyAction) => {
    // An unbound action shows "Not assigned", since its empty label is falsy.
    const shown = capturing === id ? 'Press keys…' : hotkeyDisplayLabel(bindings[id]) || 'Not assigned';
    return (
      <div key={id} className="setting setting--hotkey">
        <div>
          <p>
            {label} {desktopOnly.includes(id) && <Chip>Desktop only</Chip>}
          </p>
          <p className="note">{description}</p>
        </div>
        {id === 'save-replay' && <ReplayLength onChoose={setMessage} />}
        <Button
          className="setting__keys"
          aria-label={`Set shortcut for ${label}: ${shown}`}
          aria-pressed={capturing === id}
          data-records-keys={capturing === id || undefined}
          onClick={() => start(id)}
          onKeyDown={(event) => capture(event, id)}
          onBlur={() => setCapturing((current) => (current === id ? undefined : current))}
        >
          {shown}
        </Button>
        <Button
          kind="quiet"
          aria-label={`Clear the shortcut for ${label}`}
          disabled={!bindings[id]}
          onClick={() => bind(id, '', 'Shortcut cleared.')}
        >
          Clear
        </Button>
      </div>
    );
  };

  return (
    <>
      <div className="settings__intro">
        <p className="note grow">
          On a keyboard without Latin letters, press the key in the place where a US keyboard has the letter. While you
          type in a field or a dialog is open, only Production shortcuts with Ctrl+Alt or an F-key work. Shortcuts work
          only while a Studio window is in front. During a game, click a Studio window first. Studio cannot use keys
          that reload or zoom the page, such as Shift+F5, Ctrl+Num+ and Ctrl+Num0.
        </p>
        <Button onClick={() => setResetting(true)}>Reset to defaults</Button>
      </div>
      <p className="settings__message" role="status">
        {message}
      </p>
      {Object.entries(CATEGORIES).map(([category, heading]) => (
        <section key={category} className="settings__group" aria-label={heading}>
          <h3>{heading}</h3>
          {listHotkeyActions()
            .filter((action) => action.category === category)
            .map(drawRow)}
          {category === 'Canvas' && FIXED_KEYS.map((one) => <FixedKeys key={one.keys} {...one} />)}
        </section>
      ))}
      {isResetting && (
        <AppModal
          open
          title="Restore the default shortcuts?"
          text="All shortcuts that you have set are deleted. You cannot undo this."
          acceptText="Restore defaults"
          declineText="Keep mine"
          acceptKind="danger"
          onConfirm={() => {
            // The bindings returned by the reset replace the state, and finish also ends a
            // recording that was under way.
            finish('Default shortcuts restored.', resetHotkeyBindings());
            setResetting(false);
          }}
          onCancel={() => setResetting(false)}
        />
      )}
    </>
  );
};
