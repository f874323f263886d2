import { useEffect, useEffectEvent } from 'react';

type Frame = (now: number) => void;

/** Everything on the page that moves with the picture, driven by one animation frame. */
const frames = new Set<Frame>();
let request = 0;

const run = (now: number) => {
  request = requestAnimationFrame(run);
  for (const frame of [...frames]) frame(now);
};

/** Calls back before each picture of the display, for what writes straight to its element. Rests while the window is hidden. */
export const useFrames = (onFrame: Frame) => {
  const frame = useEffectEvent(onFrame);
  useEffect(() => {
    const call: Frame = (now) => frame(now);
    if (frames.size === 0) request = requestAnimationFrame(run);
    frames.add(call);
    return () => {
      frames.delete(call);
      if (frames.size === 0) cancelAnimationFrame(request);
    };
  }, []);
};
