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
 * The browser's audio service connects to the sound server only once. After the sound server restarts, the service
 * finds no devices until it is restarted, too. The browser starts it again as soon as it needs it.
 */
export const endAudioServiceUnless = (isConnected: (processId: number) => boolean): void => {
  for (const id of ownProcesses().filter(isAudioService)) if (!isConnected(id)) process.kill(id);
};
