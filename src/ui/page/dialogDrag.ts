import { followPointer } from '../controls/followPointer';
import { MODAL_DIALOG } from './modalDialogs';
import { once } from './once';

const HANDLE = 'h1, h2, h3, header, [data-dialog-drag-handle]';
const CONTAINER = `${MODAL_DIALOG}, [data-floating-panel]`;
const NEVER_STARTS = [
  'button, a, input, textarea, select, label, [role="button"], [role="tab"]',
  '[contenteditable]:not([contenteditable="false"]), [data-no-dialog-drag]',
].join();

/** At least this much of a dialog stays inside the window. */
const KEPT_INSIDE = 64;

type Point = { x: number; y: number };
type Box = Point & { width: number };

/**
 * The new offset of a dragged element. `box` is its place at the start of the drag, `offset` its offset at that time, and
 * `travel` the way of the pointer since then.
 */
export const keptInside = (
  offset: Point,
  travel: Point,
  box: Box,
  window: { width: number; height: number },
): Point => {
  const leastX = KEPT_INSIDE - (box.x + box.width);
  const mostX = window.width - KEPT_INSIDE - box.x;
  const mostY = window.height - KEPT_INSIDE - box.y;
  return {
    x: Math.round(offset.x + Math.min(Math.max(travel.x, leastX), mostX)),
    // The top edge matters most: a title above the window could not be dragged back.
    y: Math.round(offset.y + Math.max(Math.min(travel.y, mostY), -box.y)),
  };
};

const isBackdrop = (element: HTMLElement) => {
  const { width, height } = element.getBoundingClientRect();
  return (
    [...element.classList].some((name) => name.split('-').some((part) => part === 'backdrop' || part === 'scrim')) ||
    element.classList.contains('vn-operator-surface') ||
    (width >= 0.98 * window.innerWidth && height >= 0.98 * window.innerHeight)
  );
};

const movedElement = (target: Element): HTMLElement | undefined => {
  const handle = target.closest<HTMLElement>(HANDLE);
  const container = target.closest<HTMLElement>(CONTAINER);
  if (!handle || !container || handle === container || !container.contains(handle)) return undefined;
  if (!isBackdrop(container)) return container;
  return [...container.children].find((child): child is HTMLElement => child.contains(handle));
};

/** Moves a dialog with its header, and keeps it inside the window. */
export const startDialogDrag = (event: PointerEvent) => {
  if (event.button !== 0 || event.defaultPrevented || !(event.target instanceof Element)) return;
  if (event.target.closest(NEVER_STARTS)) return;
  const element = movedElement(event.target);
  if (!element) return;
  event.preventDefault();

  const [x = 0, y = 0] = element.style.translate.split(' ').map((length) => Number.parseFloat(length) || 0);
  const box = element.getBoundingClientRect();
  element.classList.add('is-dialog-dragging');
  followPointer(event, {
    onMove: (right, down) => {
      const travel = { x: right, y: down };
      const to = keptInside({ x, y }, travel, box, { width: window.innerWidth, height: window.innerHeight });
      element.style.translate = `${to.x}px ${to.y}px`;
    },
    onEnd: () => element.classList.remove('is-dialog-dragging'),
  });
};

export const installDialogDrag = once(() => window.addEventListener('pointerdown', startDialogDrag));
