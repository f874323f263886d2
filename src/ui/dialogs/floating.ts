import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { useEscapeToClose } from '../page/escapeStack';
import { useFocusReturn } from '../page/focusReturn';

export type FloatingAt = { left: number; right: number; top: number; bottom: number };

type Floating = {
  /** The box of the button, or the place of the pointer. */
  at: FloatingAt;
  /** A press on this button does not call `onClose`, because the button does that itself. */
  opener?: Element | null;
  onClose: () => void;
};

const EDGE = 8;
const GAP = 4;

const place = (element: HTMLElement, at: FloatingAt) => {
  const { width, height } = element.getBoundingClientRect();
  const fitsBelow = at.bottom + GAP + height <= window.innerHeight - EDGE;
  const top = fitsBelow ? at.bottom + GAP : at.top - GAP - height;
  // If there is no room above either, place it beside the button: over it, a second press would choose an entry.
  const isBeside = top < EDGE;
  const before = at.left - GAP - width;
  const beside = before < EDGE ? at.right + GAP : before;
  const left = isBeside ? beside : at.left;
  element.style.left = `${Math.max(EDGE, Math.min(left, window.innerWidth - width - EDGE))}px`;
  element.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
};

/** Shows an element with `popover="manual"` at its button, until the operator does something else. */
export const useFloating = (floating: RefObject<HTMLElement | null>, { at, opener, onClose }: Floating) => {
  const close = useEffectEvent(onClose);
  useEscapeToClose(true, onClose);
  useFocusReturn(floating);

  useLayoutEffect(() => {
    if (!floating.current) return;
    floating.current.showPopover();
    place(floating.current, at);
  }, [floating, at]);

  useEffect(() => {
    const element = floating.current;
    const closeNow = () => close();
    const pressed = ({ target }: Event) => {
      if (target instanceof Node && !element?.contains(target) && !opener?.contains(target)) close();
    };
    // Close only if the button scrolls away. A chat elsewhere may scroll by itself.
    const scrolled = ({ target }: Event) => {
      if (opener && target instanceof Node && target.contains(opener)) close();
    };
    // A menu at the pointer has no button, so any turn of the wheel outside closes it.
    const wheeled = ({ target }: Event) => {
      if (!opener && target instanceof Node && !element?.contains(target)) close();
    };
    document.addEventListener('pointerdown', pressed, { capture: true });
    document.addEventListener('scroll', scrolled, { capture: true });
    document.addEventListener('wheel', wheeled, { capture: true, passive: true });
    window.addEventListener('resize', closeNow);
    window.addEventListener('blur', closeNow);
    return () => {
      document.removeEventListener('pointerdown', pressed, { capture: true });
      document.removeEventListener('scroll', scrolled, { capture: true });
      document.removeEventListener('wheel', wheeled, { capture: true });
      window.removeEventListener('resize', closeNow);
      window.removeEventListener('blur', closeNow);
    };
  }, [floating, opener]);
};
