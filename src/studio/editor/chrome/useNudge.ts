import { useEffect, useEffectEvent } from 'react';
import { useCanvas } from '../../scenes';
import { isCanvasInView } from '../canvasInView';
import type { SelectionTarget } from '../selectionTarget';
import { arrowNudge } from './transforms';

const LARGE_STEP = 10;
const HAS_OWN_ARROWS =
  'input, textarea, select, [contenteditable=""], [contenteditable="true"], [role="slider"], [role="textbox"]';
/** Whoever has gone on to the chat or the mixer with Tab does not expect an arrow key to move a camera on air. */
const MOVES_SOURCE = 'body, .broadcast-canvas *, .vn-source-row[aria-selected] *';

const isForOthers = (element: EventTarget | null) =>
  element instanceof Element && (!element.matches(MOVES_SOURCE) || element.closest(HAS_OWN_ARROWS) !== null);

/**
 * The arrow keys move the selected source by one design unit, without snapping: while the focus is on the canvas, on the
 * source's row or nowhere.
 */
export const useNudge = ({ box, locked, commit }: SelectionTarget) => {
  const transforms = useCanvas().transforms;
  const nudge = useEffectEvent((event: KeyboardEvent) => {
    const direction = arrowNudge(event.key);
    if (!direction || event.ctrlKey || event.altKey || event.metaKey || event.defaultPrevented) return;
    if (isForOthers(event.target) || isForOthers(document.activeElement) || transforms.isTransforming()) return;
    if (!isCanvasInView()) return;
    event.preventDefault();
    const step = event.shiftKey ? LARGE_STEP : 1;
    commit({ x: box.x + direction.x * step, y: box.y + direction.y * step });
  });
  useEffect(() => {
    if (locked) return;
    const press = (event: KeyboardEvent) => nudge(event);
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [locked]);
};
