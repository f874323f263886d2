import { useEffect, useRef, useState } from 'react';
import { useTicks } from '../../ui';
import { type InputPreview, useSound } from '../sound';

const TELLS_EVERY_MS = 200;
const HEARD = 0.15;
const QUIET = 'Say something';
/** Also shown for a microphone that the system blocks: it is listed, but without an id. */
export const MICROPHONE_UNAVAILABLE = 'Microphone unavailable';

/** Turns an amplitude into a level from 0 (-60 dB) to 1 (0 dB). */
export const levelOfAmplitude = (amplitude: number): number =>
  amplitude > 0 ? Math.min(1, Math.max(0, 1 + (20 * Math.log10(amplitude)) / 60)) : 0;

/** Opens a microphone and reports its level, as a number and in words. A new `attempt` opens it again. */
export const useMicrophoneLevel = (deviceId: string, attempt: number) => {
  const sound = useSound();
  const input = useRef<InputPreview>(undefined);
  const level = useRef(0);
  const [isFailed, setFailed] = useState(false);
  const [verdict, setVerdict] = useState(QUIET);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt opens it again.
  useEffect(() => {
    if (!deviceId) return;
    let isWanted = true;
    setFailed(false);
    sound.openInputPreview(deviceId, { isUnprocessed: true }).then(
      (opened) => {
        if (isWanted) input.current = opened;
        else opened.stop();
      },
      () => isWanted && setFailed(true),
    );
    return () => {
      isWanted = false;
      input.current?.stop();
      input.current = undefined;
      level.current = 0;
    };
  }, [sound, deviceId, attempt]);

  useTicks(TELLS_EVERY_MS, () => {
    const heard = level.current > HEARD ? 'Sounds good' : QUIET;
    setVerdict(input.current?.isDisconnected() ? MICROPHONE_UNAVAILABLE : heard);
  });

  return {
    text: isFailed ? MICROPHONE_UNAVAILABLE : verdict,
    /** The level rises at once and falls slowly. */
    read: () => {
      const now = levelOfAmplitude(input.current?.amplitude() ?? 0);
      level.current = now >= level.current ? now : level.current * 0.9 + now * 0.1;
      return { level: level.current, peak: 0 };
    },
  };
};
