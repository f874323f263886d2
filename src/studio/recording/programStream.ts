import type { Program } from '../program';
import type { OutputQuality } from '../runtime';
import type { Sound } from '../sound';

/** What every local copy is made of. None draws or mixes for itself. */
export type ProgramOutput = Pick<Program, 'createProgramRenderer' | 'captureStill'> & Pick<Sound, 'tapMaster'>;

export const outputSize = ({ resolution, orientation, fps }: OutputQuality) => {
  const [across, down] = String(resolution).split('x').map(Number);
  const sides = [across || 1280, down || 720];
  const [long, short] = [Math.max(...sides), Math.min(...sides)];
  const size = orientation === 'portrait' ? { width: short, height: long } : { width: long, height: short };
  return { ...size, fps: Math.min(60, Math.max(1, fps || 30)) };
};

export const tapIfReady = (output: ProgramOutput, reason: string) => {
  try {
    return output.tapMaster(reason);
  } catch {
    return undefined;
  }
};
