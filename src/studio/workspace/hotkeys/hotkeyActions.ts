/** All actions that can have a shortcut. If two have the same keys, the first one in this list runs. */

export type HotkeyCategory = 'Canvas' | 'Production' | 'Workspace';

/**
 * The shape that each entry of the list is checked against.
 */
type Described = {
  /**
   * A plain string here, because `HotkeyActionId` is derived from the list, and using it in this
   * type would make the definition circular. Ids have to be unique: with a duplicate,
   * `defaultHotkeyBindings` would keep only the keys of the later entry.
   */
  id: string;
  category: HotkeyCategory;
  label: string;
  description: string;
  /** Empty if the operator has to choose the keys. */
  defaultBinding: string;
  /** Also works in other Studio windows. */
  external?: true;
};

/**
 * `as const` keeps each id as a literal type, and `satisfies` checks the entries without widening
 * them. With an ordinary type annotation instead, the ids would become plain strings and
 * `HotkeyBindings` would no longer require a key for each action. The default keys are all
 * different, so the order decides only after the operator has given two actions the same keys:
 * with Ctrl+C on both 'edit-copy' and 'take-cut', the copy would run. The Canvas actions are the
 * ones without `external`.
 */
export const hotkeyActions = [
  {
    id: 'edit-copy',
    category: 'Canvas',
    label: 'Copy',
    description: 'Copy the selected source.',
    defaultBinding: 'Ctrl+C',
  },
  {
    id: 'edit-paste',
    category: 'Canvas',
    label: 'Paste',
    description: 'Add a copy of the copied source to the canvas.',
    defaultBinding: 'Ctrl+V',
  },
  {
    id: 'edit-cut',
    category: 'Canvas',
    label: 'Cut',
    description: 'Copy the selected source and delete it, after a confirmation.',
    defaultBinding: 'Ctrl+X',
  },
  {
    id: 'edit-undo',
    category: 'Canvas',
    label: 'Undo',
    description: 'Undo the last canvas change: position, size, crop, visibility, order, an image or a text.',
    defaultBinding: 'Ctrl+Z',
  },
  {
    id: 'edit-redo',
    category: 'Canvas',
    label: 'Redo',
    description: 'Redo the canvas change that was undone.',
    defaultBinding: 'Ctrl+Shift+Z',
  },
  {
    id: 'edit-delete',
    category: 'Canvas',
    label: 'Delete',
    description: 'Delete the selected source, after a confirmation.',
    defaultBinding: 'Delete',
  },
  {
    id: 'clear-selection',
    category: 'Canvas',
    label: 'Clear selection',
    description: 'Remove the editing frame from the selected source. An open menu or a drag takes Escape first.',
    defaultBinding: 'Escape',
  },
  {
    id: 'take-cut',
    category: 'Production',
    label: 'Cut to Vero',
    description: 'Take Preview directly to Vero (two-screen mode).',
    defaultBinding: 'Ctrl+Alt+P',
    external: true,
  },
  {
    id: 'take-fade',
    category: 'Production',
    label: 'Fade to Vero',
    description: 'Take Preview to Vero using the configured fade (two-screen mode).',
    defaultBinding: 'Ctrl+Alt+F',
    external: true,
  },
  {
    id: 'capture-snapshot',
    category: 'Production',
    label: 'Snapshot',
    description: 'Save a still image of the current Vero output.',
    defaultBinding: 'Ctrl+Alt+S',
    external: true,
  },
  {
    id: 'toggle-recording',
    category: 'Production',
    label: 'Start / stop recording',
    description: 'Start or stop the local recording of Vero.',
    defaultBinding: 'Ctrl+Alt+R',
    external: true,
  },
  {
    id: 'save-replay',
    category: 'Production',
    label: 'Save replay',
    description: 'Save the last seconds of Vero as a video, without interrupting the broadcast.',
    defaultBinding: 'Ctrl+Alt+B',
    external: true,
  },
  {
    id: 'toggle-microphone',
    category: 'Production',
    label: 'Microphone mute / unmute',
    description: 'Mute or unmute the microphone in the live mixer.',
    defaultBinding: 'Ctrl+Alt+M',
    external: true,
  },
  {
    id: 'toggle-camera',
    category: 'Production',
    label: 'Camera show / hide',
    description: 'Show or hide the selected camera (or the only one). Nothing is removed or reset.',
    defaultBinding: 'Ctrl+Alt+V',
    external: true,
  },
  {
    id: 'previous-scene',
    category: 'Production',
    label: 'Previous scene',
    description: 'Select the previous scene, stopping at the first.',
    defaultBinding: 'Ctrl+Alt+PageUp',
    external: true,
  },
  {
    id: 'next-scene',
    category: 'Production',
    label: 'Next scene',
    description: 'Select the next scene, stopping at the last.',
    defaultBinding: 'Ctrl+Alt+PageDown',
    external: true,
  },
  {
    id: 'toggle-vero',
    category: 'Production',
    label: 'Start / end live',
    description: 'Go live, or end the broadcast after a confirmation. It has no keys until you choose some.',
    defaultBinding: '',
    external: true,
  },
  {
    id: 'toggle-sources-panel',
    category: 'Workspace',
    label: 'Show / hide Sources',
    description: 'Toggle the Sources panel in the active layout.',
    defaultBinding: 'Ctrl+Shift+1',
    external: true,
  },
  {
    id: 'toggle-scenes-panel',
    category: 'Workspace',
    label: 'Show / hide Scenes',
    description: 'Toggle the Scenes panel in the active layout.',
    defaultBinding: 'Ctrl+Shift+2',
    external: true,
  },
  {
    id: 'toggle-audio-panel',
    category: 'Workspace',
    label: 'Show / hide Audio Mixer',
    description: 'Toggle the Audio panel in the active layout.',
    defaultBinding: 'Ctrl+Shift+3',
    external: true,
  },
  {
    id: 'toggle-chat-panel',
    category: 'Workspace',
    label: 'Show / hide Chat',
    description: 'Toggle the chat panel in the active layout.',
    defaultBinding: 'Ctrl+Shift+4',
    external: true,
  },
  {
    id: 'toggle-destinations-panel',
    category: 'Workspace',
    label: 'Show / hide Destinations',
    description: 'Toggle the Destinations panel in the active layout.',
    defaultBinding: 'Ctrl+Shift+5',
    external: true,
  },
  {
    id: 'popout-preview',
    category: 'Workspace',
    label: 'Preview Monitor',
    description: 'Open Preview in a window of its own.',
    defaultBinding: 'Ctrl+Shift+7',
    external: true,
  },
  {
    id: 'popout-program',
    category: 'Workspace',
    label: 'Vero Monitor',
    description: 'Open Vero in a window of its own.',
    defaultBinding: 'Ctrl+Shift+8',
    external: true,
  },
  {
    id: 'open-settings',
    category: 'Workspace',
    label: 'Keyboard shortcuts',
    description: 'Open this keyboard shortcuts page.',
    defaultBinding: 'Ctrl+Alt+K',
    external: true,
  },
] as const satisfies readonly Described[];

/**
 * The union of the ids in the list. A new entry extends it, and any `HotkeyBindings` object
 * written out by hand then fails to compile until it has that key as well.
 */
export type HotkeyActionId = (typeof hotkeyActions)[number]['id'];
/**
 * The wide form of an entry. In the literal types of the list, entries without `external` do not
 * have that property at all, so reading it there would not compile.
 */
export type HotkeyAction = Described & { id: HotkeyActionId };
/** The keys of each action; an empty text if it has none. */
export type HotkeyBindings = Record<HotkeyActionId, string>;

/** The same list, typed with all fields. */
export const listHotkeyActions = (): readonly HotkeyAction[] => hotkeyActions;

/**
 * Takes any value, and whatever is not a known id gives false. 'save-replay' gives true;
 * 'edit-copy' gives false although it is a valid id, because it lacks `external`. So false does
 * not mean that the action is unknown. The search uses `listHotkeyActions` because `external` can
 * be read on its wide type.
 */
export const isExternalHotkey = (actionId: unknown): actionId is HotkeyActionId =>
  listHotkeyActions().some(({ id, external }) => id === actionId && external === true);

/**
 * Builds a new object on each call, so a caller can change the result without affecting the
 * defaults. Each action gets a key, 'toggle-vero' with an empty text. The cast is needed because
 * `Object.fromEntries` types its keys as plain strings; it holds as long as the entries come from
 * the whole list.
 */
export const defaultHotkeyBindings = (): HotkeyBindings =>
  Object.fromEntries(hotkeyActions.map(({ id, defaultBinding }) => [id, defaultBinding])) as HotkeyBindings;
