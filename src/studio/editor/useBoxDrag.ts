import { type PointerEvent as Press, useEffect, useRef } from 'react';
import type { SourceBox } from '../composition';
import { useStudioStore, watch } from '../runtime';
import { type LayerPreview, type SelectionKey, useCanvas, useSourceTransform } from '../scenes';
import { useStudioUi } from '../selection';
import { NO_GUIDES, snapGuidesFor } from './guides';
import { usePane } from './pane';
import type { SelectionTarget } from './selectionTarget';

type Edited = SourceBox & LayerPreview;

export type BoxDrag = {
  /** Returns the new box of the source. `moved` is the way of the pointer since the press, in design units. */
  follow: (moved: { x: number; y: number }, pointer: PointerEvent) => Edited;
  hasGuides: boolean;
  /** Applies when the system takes the pointer away. Escape always puts the source back. */
  onCancel: 'keep' | 'put back';
  ended?: (box: SourceBox) => void;
};

/**
 * The part that all gestures on the canvas share: at most one preview for each frame of the display, and one commit at
 * the end. A gesture keeps the target that it began with, and ends without a commit if its component or canvas goes.
 */
export const useBoxDrag = (key: SelectionKey) => {
  const { frame, scale } = usePane();
  const ui = useStudioUi();
  const store = useStudioStore();
  const previews = useCanvas().previews;
  const transform = useSourceTransform(key);
  const stopRunning = useRef<() => void>(undefined);
  useEffect(() => () => stopRunning.current?.(), []);

  return (press: Press<HTMLElement>, target: SelectionTarget, { follow, hasGuides, onCancel, ended }: BoxDrag) => {
    if (press.button !== 0 || stopRunning.current) return;
    const listening = new AbortController();
    const { signal } = listening;
    let latest: Edited | undefined;
    let pendingFrame: number | undefined;

    const move = (pointer: PointerEvent) => {
      const moved = { x: (pointer.clientX - press.clientX) / scale, y: (pointer.clientY - press.clientY) / scale };
      // A pen reports its pressure as movement, which would snap a box that was only pressed.
      if (!latest && moved.x === 0 && moved.y === 0) return;
      latest = follow(moved, pointer);
      if (hasGuides) ui.setCenterGuides(snapGuidesFor(latest, frame));
      pendingFrame ??= requestAnimationFrame(() => {
        pendingFrame = undefined;
        if (latest) target.preview(latest);
      });
    };
    const stop = () => {
      stopRunning.current = undefined;
      listening.abort();
      if (pendingFrame !== undefined) cancelAnimationFrame(pendingFrame);
      transform.end();
      if (hasGuides) ui.setCenterGuides(NO_GUIDES);
    };
    const leaveCanvas = () => {
      stop();
      previews.end(key);
    };
    const finish = (box: SourceBox = target.box) => {
      stop();
      target.commit(box);
      ended?.(box);
    };
    const ofThisPointer = (listener: (pointer: PointerEvent) => void) => (pointer: PointerEvent) =>
      pointer.pointerId === press.pointerId && listener(pointer);
    const release = () => finish(latest);
    const cancel = () => finish(onCancel === 'keep' ? latest : target.box);
    const pressKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      finish(target.box);
    };

    window.addEventListener('pointermove', ofThisPointer(move), { signal });
    window.addEventListener('pointerup', ofThisPointer(release), { signal });
    window.addEventListener('pointercancel', ofThisPointer(cancel), { signal });
    window.addEventListener('keydown', pressKey, { signal });
    // The next scene may have a layer with the same id, which nobody has moved.
    const endWatch = watch(
      store,
      ({ system, activeScene, orientation }) => [system, orientation, activeScene].join(),
      leaveCanvas,
    );
    signal.addEventListener('abort', endWatch);
    // Keeps the cursor of the handle, wherever the pointer goes.
    press.currentTarget.setPointerCapture(press.pointerId);
    stopRunning.current = stop;
    transform.begin();
  };
};
