/*
 * Holds the panel's rectangle and changes it by dragging, resizing or a change of the window.
 * During a drag the element's style is written directly, without a render. At the end the last
 * rectangle goes into the state, so that React's style agrees with the element, and into the
 * storage.
 */
import { type PointerEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { followPointer } from '../../../ui';
import { clampTeleprompterFrame, loadTeleprompterFrame, storeTeleprompterFrame, type TeleprompterFrame } from './frame';

const windowSize = () => ({ width: window.innerWidth, height: window.innerHeight });
const styleOf = ({ x, y, width, height }: TeleprompterFrame) => ({
  left: `${x}px`,
  top: `${y}px`,
  width: `${width}px`,
  height: `${height}px`,
});

/** The place of the panel. While it is dragged, only its element moves. The place is saved at the end. */
export const useFrame = (element: RefObject<HTMLElement | null>) => {
  const [frame, setFrame] = useState(() => loadTeleprompterFrame(localStorage, windowSize()));
  // The listener is added once, yet this sees the frame of the latest render. The fitted frame is
  // not stored.
  const refit = useEffectEvent(() => setFrame(clampTeleprompterFrame(frame, windowSize())));
  useEffect(() => {
    const resized = () => refit();
    window.addEventListener('resize', resized);
    return () => window.removeEventListener('resize', resized);
  }, []);

  const follow = (press: PointerEvent, frameAfter: (x: number, y: number) => TeleprompterFrame) => {
    if (press.button !== 0) return;
    // Stays the old frame if the pointer never moves, so `onEnd` has a valid one to save.
    let latest = frame;
    followPointer(press, {
      onMove: (x, y) => {
        latest = clampTeleprompterFrame(frameAfter(x, y), windowSize());
        if (element.current) Object.assign(element.current.style, styleOf(latest));
      },
      onEnd: () => {
        setFrame(latest);
        storeTeleprompterFrame(localStorage, latest);
      },
    });
  };

  return {
    style: styleOf(frame),
    move: (press: PointerEvent) => {
      // Controls in the header keep their own presses.
      if (press.target instanceof Element && press.target.closest('button, input, select, textarea')) return;
      // `frame` is still the one from the press, so `x` and `y` are added to the starting place:
      // 100 and an offset of 30 give 130.
      follow(press, (x, y) => ({ ...frame, x: frame.x + x, y: frame.y + y }));
    },
    resize: (press: PointerEvent) =>
      follow(press, (x, y) => ({ ...frame, width: frame.width + x, height: frame.height + y })),
  };
};
