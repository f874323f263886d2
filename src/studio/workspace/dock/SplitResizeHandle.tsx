/*
 * Lets the seam between two cells of a split be moved by pointer or arrow keys. Both ways first
 * measure the cells on screen and then let resizedWeights turn a pixel distance into new weights.
 * A drag keeps its measurements in a ref and previews on the elements, while a key press commits
 * at once. The weights go to the layout, whereas the preview uses the shares that result once
 * minimized cells are considered.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { useDock } from './dockContext';
import type { DrawnSplit } from './drawnTree';
import { type ResizeStart, resizedWeights, shownShares, smallestAlong } from './resizing';

const KEY_STEP_PX = 16;

type Props = { split: DrawnSplit; handle: number; minimized: readonly boolean[]; shares: readonly number[] };
/**
 * Everything measured at the start, so that each move is calculated from the same base and not
 * from the previous preview.
 */
type Drag = ResizeStart & { cells: HTMLElement[]; from: number; weights: readonly number[]; resized?: number[] };

/** Resizes two neighbours. While dragging, only the elements change. The layout changes once, at the end. */
export const SplitResizeHandle = ({ split, handle, minimized, shares }: Props) => {
  const { resizeDrawnSplit } = useDock();
  const drag = useRef<Drag>(undefined);
  const isSideBySide = split.axis === 'horizontal';
  const place = ({ clientX, clientY }: PointerEvent) => (isSideBySide ? clientX : clientY);

  const measure = (seam: HTMLElement): Drag | undefined => {
    const cells = [...(seam.parentElement?.children ?? [])].filter(
      (child): child is HTMLElement => child instanceof HTMLElement && child.classList.contains('dock__cell'),
    );
    // Cells and children are matched by index. If their numbers differ, sizes would go to the
    // wrong child, so no resize starts.
    if (cells.length !== split.children.length) return undefined;
    const sizes = cells.map((cell) => cell.getBoundingClientRect()[isSideBySide ? 'width' : 'height']);
    const smallest = split.children.map((child) => smallestAlong(child, split.axis));
    return { cells, sizes, smallest, minimized, handle, from: 0, weights: split.weights };
  };
  // Flex items whose grow values add up to less than 1 leave space unfilled. The factor avoids
  // that and keeps the ratio: 0.25 and 0.75 become 250 and 750.
  const preview = ({ cells }: Drag, grow: readonly number[]) => {
    for (const [index, cell] of cells.entries()) cell.style.flexGrow = String((grow[index] ?? 0) * 1000);
  };
  const commit = (weights: readonly number[]) =>
    resizeDrawnSplit(
      split.id,
      weights,
      split.children.map(({ id }) => id),
    );

  const start = (event: PointerEvent<HTMLElement>) => {
    const measured = event.button === 0 && measure(event.currentTarget);
    if (!measured) return;
    // Otherwise the browser drags whatever lies below once the handle has moved away.
    event.preventDefault();
    event.currentTarget.focus();
    drag.current = { ...measured, from: place(event) };
    event.currentTarget.setPointerCapture(event.pointerId);
    // Marks the whole document for as long as the drag lasts. The function end removes the mark.
    document.documentElement.dataset.workspaceResize = split.axis;
  };
  const move = (event: PointerEvent) => {
    const { current } = drag;
    if (!current) return;
    current.resized = resizedWeights(current, place(event) - current.from);
    preview(current, shownShares(current.resized, minimized));
  };
  // A normal release arrives twice, as pointer up and then as lost capture. The first call clears
  // the ref, so the second finds nothing and does not undo the result.
  const end = (isDone: boolean) => {
    const { current } = drag;
    drag.current = undefined;
    delete document.documentElement.dataset.workspaceResize;
    if (!current?.resized) return;
    if (isDone) commit(current.resized);
    else preview(current, shares);
  };
  const step = (event: KeyboardEvent<HTMLElement>) => {
    const keys = isSideBySide ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    // The first key gives -1 and the second 1. Any other key has index -1, which gives -3 and is
    // turned away below.
    const direction = keys.indexOf(event.key) * 2 - 1;
    const measured = direction >= -1 && measure(event.currentTarget);
    if (!measured) return;
    event.preventDefault();
    commit(resizedWeights(measured, direction * KEY_STEP_PX));
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> cannot be moved.
    <div
      className="split__seam"
      role="separator"
      tabIndex={0}
      aria-label={`Resize ${isSideBySide ? 'workspace columns' : 'workspace rows'}`}
      aria-orientation={isSideBySide ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round((shares[handle] ?? 0) * 100)}
      aria-valuemin={0}
      aria-valuemax={100}
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={() => end(true)}
      onPointerCancel={() => end(false)}
      onLostPointerCapture={() => end(false)}
      onKeyDown={step}
    />
  );
};
