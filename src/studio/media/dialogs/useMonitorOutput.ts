import { type RefObject, useEffect } from 'react';
import { useStudio } from '../../runtime';

/** Plays a file on the output that the operator monitors with. On any other, an open microphone could pick it up. */
export const useMonitorOutput = (media: RefObject<HTMLMediaElement | null>, filePath: string): void => {
  const speaker = useStudio((state) => state.selectedSpeakerId);
  useEffect(() => {
    const element = media.current;
    if (!element || !filePath) return;
    element.setSinkId?.(speaker === 'default' ? '' : speaker).catch(() => {
      element.muted = true;
    });
  }, [media, speaker, filePath]);
};
