import { useEffect, useState } from 'react';

/** A host that does not answer keeps nobody from working. */
const LONGEST_MS = 11_000;

/**
 * Has the host make sure of the computer's encoders once somebody may enter the Studio. True while it really tests
 * them, which it does on the first launch and after a change of the computer.
 */
export const useEncoderTests = (isWanted: boolean): boolean => {
  const [isTesting, setTesting] = useState(false);

  useEffect(() => {
    const hardware = window.varnelo?.hardware;
    if (!isWanted || !hardware?.prepare) return;
    let isOver = false;
    const end = () => {
      isOver = true;
      clearTimeout(timer);
      setTesting(false);
    };
    const timer = setTimeout(end, LONGEST_MS);
    const stopListening = hardware.onPreparing?.(() => {
      if (!isOver) setTesting(true);
    });
    hardware.prepare().then(end, end);
    return () => {
      end();
      stopListening?.();
    };
  }, [isWanted]);

  return isTesting;
};
