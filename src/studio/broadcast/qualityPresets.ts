/** The two sizes in which a program goes out, with their bit rates. */

import type { StreamQuality } from '../../../bridge/broadcast/broadcastSetup';

/** From low to high. */
export const STREAM_RESOLUTIONS = ['1280x720', '1920x1080'] as const;
type Preset = (typeof STREAM_RESOLUTIONS)[number];
const ACCEPTED_STREAM_RESOLUTIONS: readonly unknown[] = [...STREAM_RESOLUTIONS, '2560x1440', '3840x2160'];

const STREAM_RESOLUTION_SIZES = {
  '1280x720': { width: 1280, height: 720 },
  '1920x1080': { width: 1920, height: 1080 },
};

/** These hold for both 30 and 60 frames a second. */
const STREAM_BITRATE_TABLE = {
  '1280x720': { minVideoBitrateKbps: 4000, recommendedVideoBitrateKbps: 4000, maxVideoBitrateKbps: 4000 },
  '1920x1080': { minVideoBitrateKbps: 4500, recommendedVideoBitrateKbps: 8000, maxVideoBitrateKbps: 8000 },
};
const AUDIO_KBPS = { lowest: 64, usual: 128, highest: 320 };

/** Everything but 720p is 1080p: larger sizes, and a limit that is not given. */
const presetResolution = (label: unknown): Preset => (label === '1280x720' ? label : '1920x1080');
const presetRank = (label: unknown): number => STREAM_RESOLUTIONS.indexOf(presetResolution(label));

/** Saved records may hold numbers as texts. */
const toFiniteNumber = (value: unknown): number | undefined => {
  const number = Number(value ?? Number.NaN);
  return Number.isFinite(number) ? number : undefined;
};

export const presetSize = (label: unknown, orientation = 'landscape') => {
  const { width, height } = STREAM_RESOLUTION_SIZES[presetResolution(label)];
  return orientation === 'portrait' ? { width: height, height: width } : { width, height };
};

export const presetForSourceSize = (width: number, height: number): Preset =>
  STREAM_RESOLUTIONS.findLast((preset) => {
    const size = STREAM_RESOLUTION_SIZES[preset];
    return size.width <= Math.max(width, height) && size.height <= Math.min(width, height);
  }) ?? '1280x720';

export const lowerPreset = (one: unknown, other: unknown): Preset =>
  presetResolution(presetRank(other) < presetRank(one) ? other : one);

export const clampVideoBitrate = (value: unknown, label: unknown): number => {
  const range = STREAM_BITRATE_TABLE[presetResolution(label)];
  const wanted = toFiniteNumber(value) ?? range.recommendedVideoBitrateKbps;
  return Math.round(Math.min(range.maxVideoBitrateKbps, Math.max(range.minVideoBitrateKbps, wanted)));
};

const BITRATE_STEP_KBPS = 500;

/** The bit rates to choose from for a size, including the current one. */
export const videoBitrates = (current: number, label: unknown): number[] => {
  const { minVideoBitrateKbps: lowest, maxVideoBitrateKbps: highest } = STREAM_BITRATE_TABLE[presetResolution(label)];
  const count = Math.floor((highest - lowest) / BITRATE_STEP_KBPS) + 1;
  const steps = Array.from({ length: count }, (_, step) => lowest + step * BITRATE_STEP_KBPS);
  return [...new Set([...steps, current])].sort((one, other) => one - other);
};

export const clampAudioBitrate = (value: unknown, ceiling = AUDIO_KBPS.highest): number =>
  Math.round(Math.min(ceiling, Math.max(AUDIO_KBPS.lowest, toFiniteNumber(value) ?? AUDIO_KBPS.usual)));

type Limits = { maxResolution?: string; maxAudioBitrate?: number };
type Stored = { [Field in keyof StreamQuality]?: unknown };

/** An unknown size becomes 720p, which every computer and connection should manage. */
export const normalizeStreamQuality = <Quality extends Stored>(
  quality: Quality,
  { maxResolution, maxAudioBitrate }: Limits = {},
) => {
  const asked = ACCEPTED_STREAM_RESOLUTIONS.includes(quality.resolution) ? quality.resolution : '1280x720';
  const resolution: string = lowerPreset(asked, maxResolution);
  return {
    ...quality,
    resolution,
    fps: quality.fps === 60 ? 60 : 30,
    videoBitrate: clampVideoBitrate(quality.videoBitrate, resolution),
    audioBitrate: clampAudioBitrate(quality.audioBitrate, maxAudioBitrate),
  };
};
