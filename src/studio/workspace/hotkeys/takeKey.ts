import type { HotkeyActionId } from './hotkeyActions';

const TAKES: readonly HotkeyActionId[] = ['take-cut', 'take-fade'];

/**
 * A pedal holds Ctrl, Alt and its key down for a moment. What a colleague types meanwhile counts as Ctrl+Alt, too: "m"
 * would mute the microphone, and "r" end the recording. So no other shortcut runs before the key of TAKE is up.
 */
export const followTakeKey = (page: EventTarget, signal: AbortSignal) => {
  let held = '';
  const release = (event: Event) => {
    if (event.type === 'blur' || (event as KeyboardEvent).code === held) held = '';
  };
  for (const type of ['keyup', 'blur']) page.addEventListener(type, release, { capture: true, signal });
  /** Says whether the shortcut may run. */
  return ({ code, ctrlKey }: Pick<KeyboardEvent, 'code' | 'ctrlKey'>, actionId: HotkeyActionId): boolean => {
    if (!ctrlKey) return true;
    if (held && held !== code) return false;
    if (TAKES.includes(actionId)) held = code;
    return true;
  };
};
