/*
 * Polls the host for verified encoders while the component is mounted, and names them for display.
 * One map serves as both filter and name list, so an encoder missing there is never offered.
 */
import { useEffect, useState } from 'react';

const ASKED_EVERY_MS = 1200;
const SOFTWARE = 'libx264';
const HARDWARE_NAMES = new Map([
  ['h264_nvenc', 'NVIDIA NVENC'],
  ['h264_qsv', 'Intel Quick Sync'],
  ['h264_amf', 'AMD AMF'],
]);

/** The encoders that FFmpeg can use on this computer, x264 first. The list grows while the host is testing them. */
export const useAvailableEncoders = (): string[] => {
  const [encoders, setEncoders] = useState([SOFTWARE]);
  useEffect(() => {
    // Without this host function the list stays at libx264.
    const ask = window.varnelo?.hardware?.status;
    if (!ask) return;
    let isOpen = true;
    const read = async () => {
      const verified = await ask().then(
        (status) => status.verifiedEncoders,
        () => [],
      );
      // An answer may arrive after unmounting. A failed request counts as an empty list.
      if (isOpen) setEncoders([SOFTWARE, ...verified.filter((encoder) => HARDWARE_NAMES.has(encoder))]);
    };
    void read();
    const timer = setInterval(read, ASKED_EVERY_MS);
    return () => {
      isOpen = false;
      clearInterval(timer);
    };
  }, []);
  return encoders;
};

export const encoderName = (encoder: string): string => HARDWARE_NAMES.get(encoder) ?? 'Software · x264';
