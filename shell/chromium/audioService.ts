import { readFileSync } from 'node:fs';
import { ownProcesses } from '../processes/processes';

const isAudioService = (id: number): boolean => {
  try {
    return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes('--utility-sub-type=audio.mojom.AudioService');
  } catch {
    // The process has already ended.
    return false;
  }
};

/**
 * To find devices, the browser's audio service connects to the sound server only once. After the sound server restarts,
 * the service finds none until it is restarted, too, even if it plays something there. The browser starts it again as
 * soon as it needs it.
 */
export const endAudioService = (): void => {
  for (const id of ownProcesses().filter(isAudioService)) process.kill(id);
};
