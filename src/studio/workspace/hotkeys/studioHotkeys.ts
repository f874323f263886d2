/*
 * Connects key presses to the handlers of the main window. A press is resolved to an action with
 * the current bindings and the state of the page, then has to pass the check for a held TAKE key,
 * and is reported before its handler runs. Requests from other windows arrive as events and skip
 * both steps. The bindings are held in memory and loaded again when this or another window changes
 * them.
 */
import { MODAL_DIALOG, RECORDS_KEYS } from '../../../ui';
import { isCanvasInView } from '../../editor';
import { type HotkeyActionId, isExternalHotkey } from './hotkeyActions';
import { HOTKEYS_CHANGED, HOTKEYS_KEY, loadHotkeyBindings } from './hotkeyBindings';
import { hasSelectedText, isEditableHotkeyTarget, isEscapeLayerOpen, resolveHotkeyAction } from './resolveHotkey';
import { followTakeKey } from './takeKey';

/** Sent when another Studio window requests an action. */
export const HOTKEY_RUN = 'varnelo:studio-hotkey-run';

/**
 * An action without a handler leaves its key to the browser and the page.
 */
export type HotkeyHandlers = Partial<Record<HotkeyActionId, () => void>>;

/** Reports the use of a shortcut. */
export type HotkeyRecord = (run: {
  name: 'hotkey.run';
  props: { actionId: HotkeyActionId; from: 'keyboard' | 'external' };
}) => void;

type Given = { handlers: HotkeyHandlers; record?: HotkeyRecord };

/** Runs the Studio's shortcuts in the main window until it is disposed. */
export const createStudioHotkeys = ({ handlers, record }: Given) => {
  const listening = new AbortController();
  const { signal } = listening;
  const mayRun = followTakeKey(window, signal);
  let bindings = loadHotkeyBindings();
  const reload = () => {
    bindings = loadHotkeyBindings();
  };

  const press = (event: KeyboardEvent) => {
    if (event.target instanceof Element && event.target.closest(RECORDS_KEYS)) return;
    const isEscape = event.key === 'Escape' || event.code === 'Escape';
    const actionId = resolveHotkeyAction(event, bindings, {
      editableTarget: isEditableHotkeyTarget(event.target),
      modalOpen: document.querySelector(MODAL_DIALOG) !== null,
      canvasHidden: !isCanvasInView(),
      escapeLayerOpen: isEscape && isEscapeLayerOpen(),
      textSelected: hasSelectedText(),
    });
    const run = actionId && handlers[actionId];
    // `mayRun` has to come last, because it remembers the key of TAKE: asked for an action without
    // a handler, it would block other shortcuts for nothing.
    if (!run || !mayRun(event, actionId)) return;
    // Escape stays available to other listeners.
    if (bindings[actionId] !== 'Escape') {
      event.preventDefault();
      event.stopPropagation();
    }
    record?.({ name: 'hotkey.run', props: { actionId, from: 'keyboard' } });
    run();
  };
  const runForWindow = (event: Event) => {
    const actionId: unknown = (event as CustomEvent<{ actionId?: unknown } | null>).detail?.actionId;
    const run = isExternalHotkey(actionId) ? handlers[actionId] : undefined;
    // Only actions open to other windows are accepted. The check is repeated because TypeScript
    // does not conclude the type of `actionId` from `run`.
    if (!run || !isExternalHotkey(actionId)) return;
    record?.({ name: 'hotkey.run', props: { actionId, from: 'external' } });
    run();
  };

  // Listens in the capture phase, so a shortcut is handled before listeners on the elements below
  // can stop the event.
  document.addEventListener('keydown', press, { capture: true, signal });
  window.addEventListener(HOTKEY_RUN, runForWindow, { signal });
  window.addEventListener(HOTKEYS_CHANGED, reload, { signal });
  // The bindings were changed in another window. The stored key begins with the account.
  window.addEventListener('storage', ({ key }) => key?.endsWith(HOTKEYS_KEY) && reload(), { signal });
  // One abort removes every listener, including those of `followTakeKey`.
  return { dispose: () => listening.abort() };
};
