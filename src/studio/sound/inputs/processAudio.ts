import { WHOLE_COMPUTER } from '../../../../bridge/devices/processAudio';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { SoundInput } from '../graph/soundInputs';

/** `processId`: the program that plays the sound. */
export type ProcessSound = SoundInput & { processId?: number };

/**
 * Opens the sound of one window's program, or of the whole computer. Rejects with a message for the operator.
 * `onEnded`: the capture has ended by itself.
 */
export type CaptureProcessAudio = (sourceId: string, onEnded: () => void) => Promise<ProcessSound>;

export const createProcessAudioCapture = (
  host: NonNullable<VarNeloBridge['processAudio']>,
  addLog: (line: string) => void,
): CaptureProcessAudio => {
  /**
   * The last reason why each source could not be opened. It is logged only once, since attempts may go on for hours.
   */
  const told = new Map<string, string>();

  return async (sourceId, onEnded) => {
    const id = `share-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
    const description = sourceId === WHOLE_COMPUTER ? 'computer sound (all but the Studio)' : 'window-only sound';
    const opened = await host.open?.(id, sourceId);
    if (!opened?.ok) {
      const reason = opened?.reason ?? 'refused';
      if (told.get(sourceId) !== reason) addLog(`[audio] ${description} not available (${reason})`);
      told.set(sourceId, reason);
      throw new Error(opened?.message);
    }
    told.delete(sourceId);
    addLog(`[audio] ${description} via the sound server (pid=${opened.pid ?? '?'})`);
    let isOpen = true;
    const end = () => {
      if (isOpen) onEnded();
      isOpen = false;
    };
    return {
      id,
      processId: opened.pid,
      plugInto: ({ intake }) => intake.open({ address: opened.address }, end),
      isProducing: () => isOpen,
      stop: () => {
        isOpen = false;
        host.close?.(id).catch(() => {});
      },
    };
  };
};
