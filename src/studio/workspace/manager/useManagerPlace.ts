import { type CSSProperties, type PointerEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { fieldsOf } from '../../../../bridge/reading';
import { followPointer } from '../../../ui';
import { clamp, finiteOr } from '../layout/reading';

type Place = { x: number; y: number };
type Size = { width: number; height: number };

const KEY = 'varnelo.workspace.managerPosition.v1';
const EDGE = 8;

export const clampManagerPosition = ({ x, y }: Place, { width, height }: Size, page: Size): Place => ({
  x: clamp(x, EDGE, Math.max(EDGE, page.width - width - EDGE)),
  y: clamp(y, EDGE, Math.max(EDGE, page.height - height - EDGE)),
});

const readPlace = (): Place | undefined => {
  try {
    const stored = fieldsOf(JSON.parse(localStorage.getItem(KEY) ?? ''));
    const x = finiteOr(stored.x, undefined);
    const y = finiteOr(stored.y, undefined);
    return x === undefined || y === undefined ? undefined : { x, y };
  } catch {
    return undefined;
  }
};
const keepPlace = (place: Place | undefined) => {
  try {
    if (place) localStorage.setItem(KEY, JSON.stringify(place));
    else localStorage.removeItem(KEY);
  } catch {
    // The window then opens at its former place.
  }
};

const styleOf = ({ x, y }: Place) => ({ left: `${x}px`, top: `${y}px` });

/** The place of the window, saved for the account and always inside the page. */
export const useManagerPlace = (frame: RefObject<HTMLElement | null>, isFolded: boolean) => {
  const [place, setPlace] = useState(readPlace);
  const inside = (wanted: Place): Place => {
    const { width = 0, height = 0 } = frame.current?.getBoundingClientRect() ?? {};
    return clampManagerPosition(wanted, { width, height }, { width: window.innerWidth, height: window.innerHeight });
  };

  const refit = useEffectEvent(() => place && setPlace(inside(place)));
  // biome-ignore lint/correctness/useExhaustiveDependencies: folded, it has another height.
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
        latest = inside({ x: left + x, y: top + y });
        Object.assign(current.style, styleOf(latest));
      },
      onEnd: () => {
        setPlace(latest);
        keepPlace(latest);
      },
    });
  };
  const centre = () => {
    setPlace(undefined);
    keepPlace(undefined);
  };
  return { style: (place ? styleOf(place) : {}) satisfies CSSProperties, move, centre };
};
