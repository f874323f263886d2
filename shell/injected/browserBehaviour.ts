/** Turns off browser behaviour: windows of its own, menus, and keys that leave the page. */

const WITH_CONTROL = new Set([
  'KeyN',
  'KeyT',
  'KeyH',
  'KeyJ',
  'KeyU',
  'KeyO',
  'KeyS',
  'KeyP',
  'KeyD',
  'KeyE',
  'KeyK',
  'KeyL',
  'KeyG',
  'KeyF',
]);
const WITH_CONTROL_AND_SHIFT = new Set(['KeyN', 'KeyT', 'KeyO', 'KeyB', 'KeyA', 'KeyD', 'KeyP', 'KeyW', 'Delete']);
const ALONE = new Set(['F1', 'F3', 'F6', 'F7', 'F10']);
const WITH_ALT = new Set(['ArrowLeft', 'ArrowRight', 'Home', 'KeyD', 'KeyE', 'KeyF']);

type Key = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey'>;

/** Keys that open ordinary browser windows, panels or dialogs, or leave the page. */
export const belongsToTheBrowser = ({ key, code: place, ctrlKey, shiftKey, altKey }: Key): boolean => {
  // The letter counts, not its place, which differs between keyboards. Only other alphabets go by the place.
  const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : place;
  if (ctrlKey && !altKey) return (shiftKey ? WITH_CONTROL_AND_SHIFT : WITH_CONTROL).has(code);
  if (altKey && !ctrlKey && !shiftKey) return WITH_ALT.has(code);
  if (shiftKey && code === 'Escape') return true;
  return !ctrlKey && !altKey && ALONE.has(code);
};

const isTextField = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('textarea, input:not([type]), input[type]:not([type=button i])'));

export const turnOffBrowserBehaviour = (askForWindow: (address: string) => void): void => {
  window.addEventListener(
    'keydown',
    (event) => {
      // Only the browser's default action is cancelled. The Studio may use the same keys.
      if (belongsToTheBrowser(event)) event.preventDefault();
    },
    { capture: true },
  );
  // Ctrl and the wheel would zoom the whole Studio, and the key that resets the zoom is blocked as well.
  const keepSize = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  window.addEventListener('wheel', keepSize, { capture: true, passive: false });
  window.addEventListener(
    'contextmenu',
    (event) => {
      if (!isTextField(event.target)) event.preventDefault();
    },
    { capture: true },
  );

  window.open = (address) => {
    if (address) askForWindow(new URL(address, document.baseURI).href);
    return null;
  };
  const followElsewhere = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href) return;
    const elsewhere = (link.target && link.target !== '_self') || event.button === 1 || event.ctrlKey || event.shiftKey;
    if (!elsewhere) return;
    event.preventDefault();
    askForWindow(link.href);
  };
  // In the bubbling phase, so that a page that handles its own links comes first.
  window.addEventListener('click', (event) => event.defaultPrevented || followElsewhere(event));
  window.addEventListener('auxclick', (event) => event.defaultPrevented || followElsewhere(event));
  // A file dropped outside its target would replace the page.
  const keepFilesOut = (event: DragEvent) => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  };
  window.addEventListener('dragover', keepFilesOut);
  window.addEventListener('drop', keepFilesOut);
};
