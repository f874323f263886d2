import { readFileSync } from 'node:fs';
import { ownProcesses } from '../processes/processes';

const isAudioService = (id: number): boolean => {
  try {
    return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes('--utility-sub-type=audio.mojom.AudioService');
  } catch {
    // It ended in the meantime.
    return false;
  }
};

/**
 * The browser's audio service connects to the sound server once. When that has started again, the service lists no
 * device and opens none until it is started again itself, which the browser does as soon as it needs it.
 */
export const endAudioService = (): void => {
  for (const id of ownProcesses().filter(isAudioService)) process.kill(id);
};
