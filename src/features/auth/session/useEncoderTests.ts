import { useEffect, useState } from 'react';

/** A host that does not answer keeps nobody from working. */
const LONGEST_MS = 11_000;
/** The host answers at once when it has nothing to test, and says after a second that its tests take longer. */
const NEWS_WITHIN_MS = 1500;

type EncoderTests = 'asked' | 'testing' | 'over';

/**
 * Has the host make sure of the computer's encoders once somebody may enter the Studio. It really tests them on the
 * first launch and after a change of the computer.
 */
export const useEncoderTests = (isWanted: boolean): EncoderTests => {
  const [state, setState] = useState<EncoderTests>(() => (window.varnelo?.hardware?.prepare ? 'asked' : 'over'));

  useEffect(() => {
    const hardware = window.varnelo?.hardware;
    if (!isWanted || !hardware?.prepare) return;
    let isOver = false;
    const stop = () => {
      isOver = true;
      for (const timer of [limit, patience]) clearTimeout(timer);
      stopListening?.();
    };
    const end = () => {
      if (!isOver) setState('over');
      stop();
    };
    const limit = setTimeout(end, LONGEST_MS);
    const patience = setTimeout(() => setState((now) => (now === 'asked' ? 'over' : now)), NEWS_WITHIN_MS);
    // A Studio that has opened stays.
    const stopListening = hardware.onPreparing?.(() => setState((now) => (now === 'asked' ? 'testing' : now)));
    hardware.prepare().then(end, end);
    return stop;
  }, [isWanted]);

  return state;
};
