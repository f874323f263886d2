import type { VarNeloBridge } from '../../../bridge/mainWindow';

export type LoadLevel = 'normal' | 'saturated';
const SATURATED_AT = 92;
/** Well below it, or a load between the two would be told again and again. */
const NORMAL_AT = 82;

export const nextLoadLevel = (before: LoadLevel, systemCpuPercent: number): LoadLevel => {
  if (!Number.isFinite(systemCpuPercent) || systemCpuPercent < 0) return before;
  if (before === 'saturated') return systemCpuPercent <= NORMAL_AT ? 'normal' : 'saturated';
  return systemCpuPercent >= SATURATED_AT ? 'saturated' : 'normal';
};

type Given = { bridge: Pick<VarNeloBridge, 'stream'>; addLog: (line: string) => void };

/** Whether the computer has nothing left to give, whichever program takes it. */
export const watchSaturation = ({ bridge, addLog }: Given) => {
  let level: LoadLevel = 'normal';
  const stop = bridge.stream?.onSystemCpu?.(({ systemCpuPercent }) => {
    const next = nextLoadLevel(level, systemCpuPercent);
    if (next === level) return;
    level = next;
    addLog(`[saturation] level=${level} systemCpuPercent=${systemCpuPercent}`);
  });
  return { isSaturated: () => level === 'saturated', dispose: () => stop?.() };
};
