import { useEffect, useRef, useState } from 'react';

/** A state that switches itself off after `ms`. */
export const useForAWhile = (ms: number) => {
  const [isOn, setOn] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(setOn, ms, false);
    return () => clearTimeout(timer);
  }, [isOn, ms]);
  return [isOn, setOn] as const;
};

/** For slow work: tells if the component that started it is still on the screen. */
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
