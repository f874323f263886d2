import { once } from './once';

const WITH_A_NAME = 'button, [role="button"], a[aria-label]';
const SHOWS_AFTER_MS = 500;
const GAP = 6;
const ID = 'page-tip';

const tip = () => {
  const element = document.createElement('div');
  element.id = ID;
  element.className = 'tip tip--page';
  element.role = 'tooltip';
  // A popover is above every dialog.
  element.popover = 'manual';
  return element;
};

/** The text of a tooltip: `data-tip`, or the accessible name of a button without a visible word. */
export const tooltipOf = (element: Element): string | undefined => {
  const marked = element.getAttribute('data-tip');
  if (marked) return marked;
  if (element.hasAttribute('title')) return undefined;
  const name = element.getAttribute('aria-label')?.trim();
  const words = (element.textContent ?? '').replace(/\s+/g, ' ').trim();
  return name && words.length <= 1 ? name : undefined;
};

/** A tooltip must never cover the TAKE button. */
const coversTake = (left: number, top: number, { width, height }: DOMRect): boolean => {
  const take = document.querySelector('.take')?.getBoundingClientRect();
  return (
    take !== undefined && left < take.right && left + width > take.left && top < take.bottom && top + height > take.top
  );
};

const place = (element: HTMLElement, beside: Element) => {
  const box = beside.getBoundingClientRect();
  const own = element.getBoundingClientRect();
  const centred = box.left + box.width / 2 - own.width / 2;
  const left = Math.min(Math.max(centred, GAP), window.innerWidth - own.width - GAP);
  const above = box.top - own.height - GAP;
  const top = above >= 0 && !coversTake(left, above, own) ? above : box.bottom + GAP;
  element.style.left = `${Math.round(left)}px`;
  element.style.top = `${Math.round(top)}px`;
};

/** Screen readers read the tip after the name: "Play", and then "Play and show it on Vero at once". */
const describe = (focused: Element, text: string) => {
  const name = focused.getAttribute('aria-label') ?? focused.textContent ?? '';
  if (!name.includes(text) && !focused.hasAttribute('aria-describedby')) focused.setAttribute('aria-describedby', ID);
};

/** Shows the name of an icon button while the pointer rests on it, or while it has the focus. */
export const installIconTooltips = once(() => {
  const element = tip();
  let owner: Element | null = null;
  let timer = 0;

  const hide = () => {
    clearTimeout(timer);
    if (owner?.getAttribute('aria-describedby') === ID) owner.removeAttribute('aria-describedby');
    owner = null;
    element.remove();
  };
  const show = () => {
    const text = owner?.isConnected ? tooltipOf(owner) : undefined;
    if (!owner || !text) return;
    element.textContent = text;
    document.body.append(element);
    element.showPopover();
    place(element, owner);
  };
  const follow = (event: Event) => {
    const target = event.target instanceof Element ? event.target.closest(`${WITH_A_NAME}, [data-tip]`) : null;
    if (target === owner) return;
    hide();
    if (!target || !tooltipOf(target)) return;
    owner = target;
    // The pointer passes over many buttons, so its tooltip waits. The focus is there on purpose.
    const isKeyboard = event.type === 'focusin' && target.matches(':focus-visible');
    if (isKeyboard) {
      show();
      describe(target, element.textContent);
    } else if (event.type === 'pointerover') timer = window.setTimeout(show, SHOWS_AFTER_MS);
  };

  const early = { capture: true, passive: true };
  document.addEventListener('pointerover', follow, early);
  document.addEventListener('focusin', follow, early);
  for (const type of ['pointerdown', 'keydown', 'wheel', 'focusout']) document.addEventListener(type, hide, early);
  window.addEventListener('blur', hide);
});
