/*
 * Turns stream metrics, network readings and process load into display texts and bar heights. The
 * functions keep no state, so the result depends on the arguments alone. A reading that is absent
 * or unusable drops its row, becomes undefined or gives way to a requested value, and the note or
 * wording tells which kind of value is shown.
 */
import type { Bar, Figure } from '../../../ui';
import type { StreamMetrics } from '../../program';
import type { StudioState } from '../../runtime';
import type { OutputQuality } from '../../scenes';

/**
 * `historyBars` draws as many bars as it is given and does not cut its input to this length.
 */
export const HISTORY_LENGTH = 44;
const HIGHEST_PX = 188;
const LOWEST_PX = 4;

/** The load of the Studio's own processes, if the host measures it. */
export type ProcessSample = { cpuPercent?: number; gpuPercent?: number; memoryMb?: number };

/**
 * Zero counts as not measured, like NaN and Infinity. `Number.isFinite` does not narrow the type,
 * hence the `Number(value)` in the comparison.
 */
const isMeasured = (value: number | undefined): value is number => Number.isFinite(value) && Number(value) > 0;

const audioFigure = ({ audioBitrateKbps, targetAudioBitrateKbps }: StreamMetrics): Figure => {
  const name = 'Audio bitrate';
  // A measured value wins over the target, so the target shows only until a measurement arrives.
  if (isMeasured(audioBitrateKbps)) return { name, value: String(audioBitrateKbps), unit: 'kbps', note: 'MEASURED' };
  if (isMeasured(targetAudioBitrateKbps))
    return { name, value: String(targetAudioBitrateKbps), unit: 'kbps', note: 'TARGET' };
  return { name, value: '--', unit: 'kbps', note: 'WAITING' };
};

export const healthFigures = (metrics: StreamMetrics, online: boolean): Figure[] => {
  const { bitrateKbps, frame, drop } = metrics;
  // A row without a usable reading is `false` here and is filtered out below. Checking `frame`
  // first also prevents a division by zero: 3 drops at frame 200 give "1.5".
  const figures: (Figure | false)[] = [
    { name: 'Network', value: online ? 'Online' : 'Offline', note: online ? 'ONLINE' : 'OFFLINE' },
    bitrateKbps > 0 && {
      name: 'Video bitrate',
      value: (bitrateKbps / 1000).toFixed(1),
      unit: 'Mbps',
      note: 'VERO',
    },
    audioFigure(metrics),
    isMeasured(frame) &&
      drop !== undefined && {
        name: 'Dropped frames',
        value: ((Math.max(0, drop) / frame) * 100).toFixed(1),
        unit: '%',
        note: 'MEASURED',
      },
  ];
  return figures.filter((figure) => figure !== false);
};

export type NetworkFigures = Pick<
  StudioState['networkHealth'],
  'online' | 'latencyMs' | 'effectiveType' | 'downlink' | 'rtt'
>;

/** Chromium tells no higher speed. */
const HIGHEST_MBPS = 10;

/** What the browser does not tell is left out. It knows how fast the line is, and not whether it is a cable. */
export const networkFacts = ({ latencyMs, effectiveType, downlink, rtt }: NetworkFigures) => ({
  Latency: latencyMs === null ? undefined : `${latencyMs} ms`,
  Connection: effectiveType ? `As fast as ${effectiveType.replace('-', ' ').replace('g', 'G')}` : undefined,
  Downlink: downlink === undefined ? undefined : `${downlink} Mbps${downlink < HIGHEST_MBPS ? '' : ' or more'}`,
  'Round trip': rtt === undefined ? undefined : `${rtt} ms`,
});

/**
 * Unlike in `isMeasured`, zero is a real reading here: an idle processor shows "0.0%".
 */
const percent = (value: number | undefined) => (value !== undefined && value >= 0 ? `${value.toFixed(1)}%` : undefined);
const memory = (mb: number | undefined) => {
  if (mb === undefined || mb < 0) return undefined;
  return mb >= 1024 ? `${(mb / 1024).toFixed(2)} GB` : `${Math.round(mb)} MB`;
};

export const encoderFacts = (metrics: StreamMetrics, quality: OutputQuality, sample: ProcessSample = {}) => {
  const { frameWidth, frameHeight, fps, targetFps, qualityLimitationReason: reason } = metrics;
  const hasSize = isMeasured(frameWidth) && isMeasured(frameHeight);
  // Blank entries would leave stray separators. If none remain, the joined text is empty and
  // becomes undefined.
  const limits = (metrics.effectiveQualityLimitations ?? []).filter((limit) => limit.trim());
  return {
    Resolution: hasSize ? `${frameWidth} × ${frameHeight}` : quality.resolution.replace('x', ' × '),
    'Frame rate': fps > 0 ? `${fps} fps measured` : `${targetFps ?? quality.fps} fps requested`,
    'Server output': limits.join('; ') || undefined,
    'Encoder limit': reason && reason !== 'none' ? reason : undefined,
    Encoder: metrics.encoder,
    CPU: percent(sample.cpuPercent),
    GPU: percent(sample.gpuPercent),
    Memory: memory(sample.memoryMb),
  };
};

export const historyBars = (history: readonly number[]): Bar[] => {
  // The floor of 1 prevents a division by zero when the history is empty or all zeros. Bars are
  // relative to the highest sample: 2000 and 4000 kbps give 94 and 188 px.
  const highest = Math.max(1, ...history);
  return history.map((kbps, key) => ({
    key,
    heightPx: Math.max(LOWEST_PX, Math.round((kbps / highest) * HIGHEST_PX)),
  }));
};
