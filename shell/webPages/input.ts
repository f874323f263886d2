import type { PageInput } from './messages';

type Sent = { method: string; params: Record<string, unknown> };

const MOUSE_TYPES: Record<string, string> = {
  mouseDown: 'mousePressed',
  mouseUp: 'mouseReleased',
  mouseMove: 'mouseMoved',
  mouseEnter: 'mouseMoved',
  mouseLeave: 'mouseMoved',
  mouseWheel: 'mouseWheel',
};
const BUTTONS: Record<string, number> = { left: 1, right: 2, middle: 4 };
const MODIFIERS: Record<string, number> = { alt: 1, control: 2, meta: 4, shift: 8 };
const OUTSIDE = { x: -1, y: -1 };

/** The web names of keys, where they differ, and the key codes that older pages still read. */
const KEYS: Record<string, { key?: string; number: number }> = {
  Backspace: { number: 8 },
  Tab: { number: 9 },
  Enter: { number: 13 },
  Shift: { number: 16 },
  Ctrl: { key: 'Control', number: 17 },
  Alt: { number: 18 },
  Escape: { number: 27 },
  Space: { key: ' ', number: 32 },
  PageUp: { number: 33 },
  PageDown: { number: 34 },
  End: { number: 35 },
  Home: { number: 36 },
  Left: { key: 'ArrowLeft', number: 37 },
  Up: { key: 'ArrowUp', number: 38 },
  Right: { key: 'ArrowRight', number: 39 },
  Down: { key: 'ArrowDown', number: 40 },
  Insert: { number: 45 },
  Delete: { number: 46 },
};

/** Only letters and digits have their character's code. The code of a full stop would be that of the Delete key. */
const numberOf = (name: string): number => (/^[a-z\d]$/i.test(name) ? name.toUpperCase().charCodeAt(0) : 0);

const keyEvent = (type: string, name: string, modifiers: number): Sent => {
  const { key = name, number = numberOf(name) } = KEYS[name] ?? {};
  // Enter is the only key that produces text without being a character.
  const text = type === 'keyDown' && name === 'Enter' ? { text: '\r' } : {};
  const kind = type === 'keyDown' && name !== 'Enter' ? 'rawKeyDown' : type;
  return {
    method: 'Input.dispatchKeyEvent',
    params: { type: kind, key, windowsVirtualKeyCode: number, modifiers, ...text },
  };
};

/** Turns the operator's input into browser events. It remembers which mouse button is held, and can release it. */
export const createInput = (send: (method: string, params: object) => void) => {
  let held: { button: string; x: number; y: number } | undefined;

  const translate = (input: PageInput): Sent | undefined => {
    const { type, x = 0, y = 0, button = 'left', clickCount, deltaX = 0, deltaY = 0, keyCode = '' } = input;
    const modifiers = (input.modifiers ?? []).reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0);
    if (type === 'char') return { method: 'Input.dispatchKeyEvent', params: { type, text: keyCode, modifiers } };
    if (type === 'keyDown' || type === 'keyUp') return keyEvent(type, keyCode, modifiers);
    const mouseType = MOUSE_TYPES[type];
    if (!mouseType) return undefined;

    const place = type === 'mouseLeave' ? OUTSIDE : { x, y };
    if (type === 'mouseDown') held = { button, ...place };
    else if (held) held = { ...held, ...place };
    const shown = type === 'mouseUp' ? button : (held?.button ?? 'none');
    if (type === 'mouseUp') held = undefined;
    return {
      method: 'Input.dispatchMouseEvent',
      params: {
        type: mouseType,
        ...place,
        modifiers,
        button: shown,
        buttons: held ? (BUTTONS[held.button] ?? 0) : 0,
        ...(clickCount !== undefined && { clickCount }),
        // `deltaX` and `deltaY` have the opposite sign in the browser.
        ...(type === 'mouseWheel' && { deltaX: -deltaX, deltaY: -deltaY }),
      },
    };
  };

  const enter = (events: readonly PageInput[]) => {
    for (const { method, params } of events.flatMap((event) => translate(event) ?? [])) send(method, params);
  };
  return {
    enter,
    /** Releases the mouse button when the operator has left without doing so. */
    letGo: () => {
      if (held) enter([{ type: 'mouseUp', clickCount: 1, ...held }]);
    },
  };
};
