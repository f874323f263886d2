import { useEffect, useState } from 'react';

/** A host that does not answer keeps nobody from working. */
const LONGEST_MS = 11_000;
/**
 * The host answers at once when everything was tested before, and says after a second that its tests take longer. What
 * comes later than this finds an open Studio, which stays.
 */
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
    const decide = (next: EncoderTests) => setState((now) => (now === 'asked' ? next : now));
    const patience = setTimeout(decide, NEWS_WITHIN_MS, 'over');
    const stopListening = hardware.onPreparing?.(() => decide('testing'));
    hardware.prepare().then(end, end);
    return stop;
  }, [isWanted]);

  return state;
};
