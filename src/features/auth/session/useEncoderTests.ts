import { useEffect, useState } from 'react';

/** After this time the Studio opens, even if the host has not answered. */
const LONGEST_MS = 11_000;
/** If the host has not reported a running test by then, there is none, and the Studio opens. */
const NEWS_WITHIN_MS = 1500;

type EncoderTests = 'asked' | 'testing' | 'over';

/**
 * Asks the host to check the computer's video encoders before the Studio opens. The host tests them only on the first
 * launch and after a change of the computer; otherwise it answers at once.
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
