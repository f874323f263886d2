import { useEffect, useRef, useState } from 'react';

/** Switched on, it goes off by itself after so long. */
export const useForAWhile = (ms: number) => {
  const [isOn, setOn] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(setOn, ms, false);
    return () => clearTimeout(timer);
  }, [isOn, ms]);
  return [isOn, setOn] as const;
};

/** For work that takes its time: whether what has begun it is still on the screen. */
export const useIsShown = (): (() => boolean) => {
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return () => isShown.current;
};
