import type { VarNeloBridge } from '../../../bridge/mainWindow';

type LoadLevel = 'normal' | 'saturated';
const SATURATED_AT = 92;
/** Well below the upper limit, so that a load between the two is not reported again and again. */
const NORMAL_AT = 82;
/**
 * This many calm readings in a row end the overload: a short pause between two bursts does not. The host measures every
 * four seconds.
 */
const CALM_READINGS = 5;

const nextLoadLevel = (before: LoadLevel, systemCpuPercent: number): LoadLevel => {
  if (!Number.isFinite(systemCpuPercent) || systemCpuPercent < 0) return before;
  if (before === 'saturated') return systemCpuPercent <= NORMAL_AT ? 'normal' : 'saturated';
  return systemCpuPercent >= SATURATED_AT ? 'saturated' : 'normal';
};

type Given = { bridge: Pick<VarNeloBridge, 'stream'>; addLog: (line: string) => void };

/** Notices when the whole computer is overloaded, whichever program causes it. */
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
