import type { HotkeyActionId } from './hotkeyActions';

const TAKES: readonly HotkeyActionId[] = ['take-cut', 'take-fade'];

/**
 * A pedal holds Ctrl, Alt and its key down for a moment. What a colleague types meanwhile counts as Ctrl+Alt, too: "m"
 * would mute the microphone, and "r" end the recording. So no other shortcut runs before the key of TAKE is up.
 */
export const followTakeKey = (page: EventTarget, signal: AbortSignal) => {
  let held = '';
  const release = () => {
    held = '';
  };
  // Without Ctrl, the pedal is up, even if the page has missed its key.
  const lift = (event: Event) => {
    const { code, ctrlKey } = event as KeyboardEvent;
    if (code === held || !ctrlKey) release();
  };
  page.addEventListener('keyup', lift, { capture: true, signal });
  // Only of the window: a field may lose the focus while the pedal is down.
  page.addEventListener('blur', release, { signal });
  /** Says whether the shortcut may run. */
  return ({ code, ctrlKey }: Pick<KeyboardEvent, 'code' | 'ctrlKey'>, actionId: HotkeyActionId): boolean => {
    if (!ctrlKey) return true;
    if (held && held !== code) return false;
    if (TAKES.includes(actionId)) held = code;
    return true;
  };
};
