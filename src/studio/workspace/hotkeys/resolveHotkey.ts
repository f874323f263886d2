import { hasActiveEscapeClose, isShowKey, TAKES_KEYS } from '../../../ui';
import {
  type HotkeyAction,
  type HotkeyActionId,
  type HotkeyBindings,
  isExternalHotkey,
  listHotkeyActions,
} from './hotkeyActions';
import { loadHotkeyBindings } from './hotkeyBindings';
import { hotkeyComboOf, type KeyPress } from './hotkeyCombination';

const escapeLayers = new Set<string>();

/** Registers an open layer that handles Escape itself, so that the shortcuts ignore it. */
export const registerEscapeLayer = (layerId: string, isOpen: boolean): void => {
  if (isOpen) escapeLayers.add(layerId);
  else escapeLayers.delete(layerId);
};

const ESCAPE_LAYERS =
  '[data-escape-layer], [role="menu"], [role="listbox"], [role="dialog"]:not([data-escape-passive])';

export const isEscapeLayerOpen = (): boolean =>
  escapeLayers.size > 0 || hasActiveEscapeClose() || document.querySelector(ESCAPE_LAYERS) !== null;

/** Nobody types into faders, switches and color fields, so shortcuts such as TAKE still work there. */
const TYPED_INTO = [
  'input:not([type="range"], [type="checkbox"], [type="radio"], [type="button"], [type="color"])',
  'textarea',
  'select',
  '[contenteditable="true"]',
  '[contenteditable=""]',
  '[role="textbox"]',
  TAKES_KEYS,
].join();

export const isEditableHotkeyTarget = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TYPED_INTO) !== null;

export const hasSelectedText = (): boolean => {
  try {
    const selection = document.getSelection();
    return selection !== null && !selection.isCollapsed && selection.toString().trim() !== '';
  } catch {
    return false;
  }
};

export type HotkeyContext = {
  editableTarget: boolean;
  modalOpen: boolean;
  /** Preview cannot be seen, so no key may change it. */
  canvasHidden?: boolean;
  escapeLayerOpen?: boolean;
  textSelected?: boolean;
  mac?: boolean;
};
export type HotkeyPress = KeyPress &
  Pick<KeyboardEvent, 'repeat' | 'isComposing'> &
  Partial<Pick<KeyboardEvent, 'getModifierState'>>;

/** The keys of the show work while the operator types, and under every dialog. */
const alwaysWorks = ({ category }: HotkeyAction, press: HotkeyPress): boolean =>
  category === 'Production' && isShowKey(press);

/** The action to run for a key press, if any. */
export const resolveHotkeyAction = (
  press: HotkeyPress,
  bindings: HotkeyBindings,
  context: HotkeyContext,
): HotkeyActionId | undefined => {
  if (press.repeat || (press.isComposing && !isShowKey(press))) return undefined;
  const combination = hotkeyComboOf(press, context.mac);
  const find = (keys: string) => listHotkeyActions().find(({ id }) => keys !== '' && bindings[id] === keys);
  // With a pedal beside the keyboard, a colleague may hold Shift for a capital letter.
  const unshifted = find(combination.replace('Shift+', ''));
  const action = find(combination) ?? (unshifted && alwaysWorks(unshifted, press) ? unshifted : undefined);
  if (!action || (combination === 'Escape' && context.escapeLayerOpen)) return undefined;
  if ((context.editableTarget || context.modalOpen) && !alwaysWorks(action, press)) return undefined;
  if (context.canvasHidden && action.category === 'Canvas') return undefined;
  // The browser copies the selected text instead.
  if (context.textSelected && (action.id === 'edit-copy' || action.id === 'edit-cut')) return undefined;
  return action.id;
};

/** For other Studio windows: the action to request from the main window. */
export const externalHotkeyFromEvent = (event: KeyboardEvent): HotkeyActionId | undefined => {
  const editableTarget = isEditableHotkeyTarget(event.target);
  const action = resolveHotkeyAction(event, loadHotkeyBindings(), { editableTarget, modalOpen: false });
  return isExternalHotkey(action) ? action : undefined;
};
