/*
 * Turns bitrates and disk space into the short texts and numbers that are shown beside a
 * recording. Bitrates are in kbit/s and sizes in bytes. The free-space text runs through
 * `secondsOfRoom` and then `roomText`.
 */
import type { OutputQuality } from '../../scenes';

const GIGABYTE = 1024 ** 3;

export type DiskSpace = { totalBytes: number; freeBytes: number };

export const qualityText = ({ resolution, fps, videoBitrate }: OutputQuality): string =>
  `${resolution} · ${fps} fps · ${videoBitrate / 1000} Mbps`;

export const hourlyEstimate = ({ videoBitrate, audioBitrate }: OutputQuality): string =>
  `${(((videoBitrate + audioBitrate) * 3600) / 8 / 1e6).toFixed(1)} GB / hour`;

/** When a recording ends, it needs its own size again until it is saved. */
export const secondsOfRoom = (
  { freeBytes }: DiskSpace,
  { videoBitrate, audioBitrate }: OutputQuality,
  recordedBytes = 0,
): number => Math.max(0, (freeBytes - recordedBytes) / 2) / (((videoBitrate + audioBitrate) * 1000) / 8);

/** "room for about 1 h 20 min". */
export const roomText = (seconds: number): string => {
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  // Rounded down, so the text does not promise too much: 139 minutes become 2 h 10 min. From 10
  // hours on the minutes are left out.
  const tens = Math.floor((minutes % 60) / 10) * 10;
  if (hours === 0) return `room for about ${minutes} min`;
  return `room for about ${hours} h${tens > 0 && hours < 10 ? ` ${tens} min` : ''}`;
};

/**
 * The limit is compared in bytes before rounding, so one byte less than 10 GB reads "10.0 GB", not
 * "10 GB".
 */
export const freeSpaceText = (space: DiskSpace | undefined, quality: OutputQuality, recordedBytes?: number): string =>
  space
    ? `${(space.freeBytes / GIGABYTE).toFixed(space.freeBytes >= 10 * GIGABYTE ? 0 : 1)} GB free · ${roomText(secondsOfRoom(space, quality, recordedBytes))}`
    : 'Choose a folder to inspect free disk space';

/**
 * Clamped to 0–100, and 0 while the disk space is unknown.
 */
export const usedPercent = (space: DiskSpace | undefined): number =>
  space ? Math.min(100, Math.max(0, (1 - space.freeBytes / space.totalBytes) * 100)) : 0;

export const clipTitle = (name: string): string => name.replace(/\.(mp4|webm)$/i, '');
