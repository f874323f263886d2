import { useEffect, useRef, useState } from 'react';
import { openCameraPreview, type PreviewOutcome } from './cameraPreview';

/** The preview of a camera; none without an id. A new `size` applies when the next camera opens. */
export const useCameraPreview = (deviceId: string | undefined, size?: MediaTrackConstraints) => {
  const [preview, setPreview] = useState<PreviewOutcome>({});
  const [attempt, setAttempt] = useState(0);
  const closing = useRef<() => Promise<void>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt opens the same camera again.
  useEffect(() => {
    if (deviceId === undefined) return;
    const close = openCameraPreview(navigator.mediaDevices, deviceId, setPreview, size);
    closing.current = close;
    return () => {
      void close();
      setPreview({});
    };
  }, [deviceId, attempt]);
  return { preview, retry: () => setAttempt(attempt + 1), close: () => closing.current?.() };
};
