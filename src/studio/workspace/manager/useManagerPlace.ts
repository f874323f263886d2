/*
 * Positions a movable window on the page and remembers where the user left it. The stored place
 * becomes the first state, is pulled inside the page on mount, on a resize and when the window
 * folds or unfolds, and is written back at the end of a drag or on centering.
 */
import { type CSSProperties, type PointerEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { fieldsOf } from '../../../../bridge/reading';
import { followPointer } from '../../../ui';
import { clamp } from '../../composition';
import { keptValue } from '../../runtime';

type Place = { x: number; y: number };
type Size = { width: number; height: number };

const EDGE = 8;

/**
 * The upper bound never drops below EDGE. On a page 1000 px wide, a window of 300 px may have x
 * from 8 to 692, while one of 990 px would get a bound of 2 and is held at 8.
 */
export const clampManagerPosition = ({ x, y }: Place, { width, height }: Size, page: Size): Place => ({
  x: clamp(x, EDGE, Math.max(EDGE, page.width - width - EDGE)),
  y: clamp(y, EDGE, Math.max(EDGE, page.height - height - EDGE)),
});

/** Null until the window has been moved. */
const keptPlace = keptValue('varnelo.workspace.managerPosition.v1', (stored): Place | null => {
  const { x, y } = fieldsOf(stored);
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : null;
});

const styleOf = ({ x, y }: Place) => ({ left: `${x}px`, top: `${y}px` });

/** The place of the window, saved for the account and always inside the page. */
export const useManagerPlace = (frame: RefObject<HTMLElement | null>, isFolded: boolean) => {
  const [place, setPlace] = useState(() => keptPlace.load(localStorage));
  const inside = (wanted: Place): Place => {
    const { width = 0, height = 0 } = frame.current?.getBoundingClientRect() ?? {};
    return clampManagerPosition(wanted, { width, height }, { width: window.innerWidth, height: window.innerHeight });
  };

  // Sees the latest place without making it a dependency of the effect. The refitted place is not
  // stored, so a small page does not overwrite the saved one.
  const refit = useEffectEvent(() => place && setPlace(inside(place)));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the folded window has another height.
  useEffect(() => {
    const resized = () => void refit();
    resized();
    window.addEventListener('resize', resized);
    return () => window.removeEventListener('resize', resized);
  }, [isFolded]);

  const move = (press: PointerEvent) => {
    const { current } = frame;
    if (!current || press.button !== 0 || (press.target as Element).closest('button, input')) return;
    // Keeps the page from moving it like other dialogs, whose place is not saved.
    press.preventDefault();
    const { left, top } = current.getBoundingClientRect();
    let latest = inside({ x: left, y: top });
    followPointer(press, {
      onMove: (x, y) => {
        // The offsets count from the press, so they are added to the corner measured then. The
        // element is styled directly and the state follows in onEnd, which spares a render for
        // each move.
        latest = inside({ x: left + x, y: top + y });
        Object.assign(current.style, styleOf(latest));
      },
      onEnd: () => {
        setPlace(latest);
        keptPlace.save(localStorage, latest);
      },
    });
  };
  const center = () => {
    setPlace(null);
    keptPlace.save(localStorage, null);
  };
  return { style: (place ? styleOf(place) : {}) satisfies CSSProperties, move, center };
};
