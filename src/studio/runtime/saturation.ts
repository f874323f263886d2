import type { VarNeloBridge } from '../../../bridge/mainWindow';

type LoadLevel = 'normal' | 'saturated';
const SATURATED_AT = 92;
/** Well below it, or a load between the two would be told again and again. */
const NORMAL_AT = 82;
/** One after the other: a breath between two bursts is no rest. The host measures every four seconds. */
const CALM_READINGS = 5;

const nextLoadLevel = (before: LoadLevel, systemCpuPercent: number): LoadLevel => {
  if (!Number.isFinite(systemCpuPercent) || systemCpuPercent < 0) return before;
  if (before === 'saturated') return systemCpuPercent <= NORMAL_AT ? 'normal' : 'saturated';
  return systemCpuPercent >= SATURATED_AT ? 'saturated' : 'normal';
};

type Given = { bridge: Pick<VarNeloBridge, 'stream'>; addLog: (line: string) => void };

/** Whether the computer has nothing left to give, whichever program takes it. */
export const watchSaturation = ({ bridge, addLog }: Given) => {
  let level: LoadLevel = 'normal';
  let calmReadings = 0;
  const stop = bridge.stream?.onSystemCpu?.(({ systemCpuPercent }) => {
    const next = nextLoadLevel(level, systemCpuPercent);
    calmReadings = next === 'normal' ? calmReadings + 1 : 0;
    if (next === level || (next === 'normal' && calmReadings < CALM_READINGS)) return;
    level = next;
    addLog(`[saturation] level=${level} systemCpuPercent=${systemCpuPercent}`);
  });
  return { isSaturated: () => level === 'saturated', dispose: () => stop?.() };
};
