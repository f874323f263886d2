import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { useEscapeToClose } from '../page/escapeStack';
import { useFocusReturn } from '../page/focusReturn';

export type FloatingAt = { left: number; right: number; top: number; bottom: number };

type Floating = {
  /** What it belongs to: the box of its button, or the pointer. */
  at: FloatingAt;
  /** A press on the button that opened it is that button's own matter. */
  opener?: Element | null | undefined;
  onClose: () => void;
};

const EDGE = 8;
const GAP = 4;

const place = (element: HTMLElement, at: FloatingAt) => {
  const { width, height } = element.getBoundingClientRect();
  const fitsBelow = at.bottom + GAP + height <= window.innerHeight - EDGE;
  const top = fitsBelow ? at.bottom + GAP : at.top - GAP - height;
  // Over its button a second press would choose an entry.
  const isBeside = top < EDGE;
  const before = at.left - GAP - width;
  const beside = before < EDGE ? at.right + GAP : before;
  const left = isBeside ? beside : at.left;
  element.style.left = `${Math.max(EDGE, Math.min(left, window.innerWidth - width - EDGE))}px`;
  element.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
};

/** For an element with `popover="manual"`: it stands at its button, above everything, until anything else is done. */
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
    // Only when its button moves away: a chat that scrolls by itself is no reason.
    const scrolled = ({ target }: Event) => {
      if (opener && target instanceof Node && target.contains(opener)) close();
    };
    // Under the pointer it belongs to what the wheel would move.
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
