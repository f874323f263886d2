import type { OutputQuality } from '../../scenes';

const GIGABYTE = 1024 ** 3;

export type DiskSpace = { totalBytes: number; freeBytes: number };

export const qualityText = ({ resolution, fps, videoBitrate }: OutputQuality): string =>
  `${resolution} · ${fps} fps · ${videoBitrate / 1000} Mbps`;

export const hourlyEstimate = ({ videoBitrate, audioBitrate }: OutputQuality): string =>
  `${(((videoBitrate + audioBitrate) * 3600) / 8 / 1e6).toFixed(1)} GB / hour`;

export const freeSpaceText = (space: DiskSpace | undefined): string =>
  space
    ? `${(space.freeBytes / GIGABYTE).toFixed(space.freeBytes >= 10 * GIGABYTE ? 0 : 1)} GB free`
    : 'Choose a folder to inspect free disk space';

export const usedPercent = (space: DiskSpace | undefined): number =>
  space ? Math.min(100, Math.max(0, (1 - space.freeBytes / space.totalBytes) * 100)) : 0;

export const clipTitle = (name: string): string => name.replace(/\.(mp4|webm)$/i, '');
