import { WHOLE_COMPUTER } from '../../../../bridge/devices/processAudio';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { SoundInput } from '../graph/soundInputs';

/** `processId`: the program that it belongs to. */
export type ProcessSound = SoundInput & { processId?: number | undefined };

/**
 * Opens the sound of one window's program, or of the whole computer. Fails with a sentence.
 * `onEnded`: the capture has ended by itself.
 */
export type CaptureProcessAudio = (sourceId: string, onEnded: () => void) => Promise<ProcessSound>;

export const createProcessAudioCapture = (
  host: NonNullable<VarNeloBridge['processAudio']>,
  addLog: (line: string) => void,
): CaptureProcessAudio => {
  /** Why a source could not be opened the last time. It may be tried for hours. */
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
