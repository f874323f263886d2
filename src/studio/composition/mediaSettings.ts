/*
 * Turns saved or reported values of unknown type into complete metadata and playback settings for
 * a media file. Each field is read on its own, so a bad value falls back without costing the
 * others. Zero means "not known" for lengths and sizes and "to the end" for a trim.
 */
import { fieldsOf, trimmedText } from '../../../bridge/reading';
import { clamp, finiteOr, oneOf } from './values';

export type MediaMetadata = {
  fileName: string;
  container: string;
  /** These three are 0 when they are not known. */
  durationSec: number;
  width: number;
  height: number;
  hasVideo: boolean;
  hasAudio: boolean;
};

const AUTO_PLAY = ['off', 'resume', 'restart'] as const;
const ON_INACTIVE = ['pause', 'stop', 'keep'] as const;
const ON_END = ['hold', 'hide', 'rewind', 'loop'] as const;

export type MediaPlaybackSettings = {
  startSec: number;
  /** 0 for the end of the file. */
  endSec: number;
  loop: boolean;
  rate: number;
  autoPlay: (typeof AUTO_PLAY)[number];
  onInactive: (typeof ON_INACTIVE)[number];
  onEnd: (typeof ON_END)[number];
  muteWhenHidden: boolean;
};

const LEAST_TRIM_SEC = 0.1;

/**
 * Missing, negative, NaN and infinite values all become 0, which lets callers write `positive(x)
 * || other`.
 */
const positive = (value: unknown): number => Math.max(0, finiteOr(value, 0));
const toMilliseconds = (seconds: number): number => Math.round(seconds * 1000) / 1000;

export const normalizeMediaMetadata = (value: unknown): MediaMetadata => {
  const saved = fieldsOf(value);
  const width = Math.round(positive(saved.width));
  const height = Math.round(positive(saved.height));
  // The sizes are tested after rounding: a width of 0.4 becomes 0, and the file then counts as
  // having no video.
  return {
    fileName: trimmedText(saved.fileName),
    container: trimmedText(saved.container).toLowerCase(),
    durationSec: positive(saved.durationSec),
    width,
    height,
    hasVideo: saved.hasVideo === true && width > 0 && height > 0,
    hasAudio: saved.hasAudio === true,
  };
};

/** The part of a file that plays. A part too short to be seen counts as a mistake: the file then plays to its end. */
export const normalizeMediaTrim = (
  start: unknown,
  end: unknown,
  duration?: number,
): Pick<MediaPlaybackSettings, 'startSec' | 'endSec'> => {
  // With an unknown length, Infinity keeps both bounds below from cutting anything.
  const length = positive(duration) || Infinity;
  // For a file of 10 seconds, a start of 12 becomes 9.9, so something is left to play.
  const startSec = Math.min(positive(start), Math.max(0, length - LEAST_TRIM_SEC));
  const endSec = Math.min(positive(end), length);
  // The second test also catches an end of 0, and an end before the start: 5 to 5.05 gives 0.
  const isToTheEnd = endSec >= length - LEAST_TRIM_SEC || endSec <= startSec + LEAST_TRIM_SEC;
  return { startSec: toMilliseconds(startSec), endSec: isToTheEnd ? 0 : toMilliseconds(endSec) };
};

export const clampMediaRate = (value: unknown): number => {
  const rate = positive(value);
  // Only a rate of exactly 0 means normal speed. A tiny one such as 0.001 rounds to 0 and is
  // raised to 0.25.
  return rate === 0 ? 1 : clamp(Math.round(rate * 100) / 100, 0.25, 4);
};

export const clampMediaPosition = (position: unknown, duration?: number): number =>
  Math.min(positive(position), positive(duration) || Infinity);

export const normalizeMediaPlaybackSettings = (value: unknown): MediaPlaybackSettings => {
  const saved = fieldsOf(value);
  // No duration is passed to the trim, so an end beyond the file's length survives here.
  return {
    ...normalizeMediaTrim(saved.startSec, saved.endSec),
    loop: saved.loop === true,
    rate: clampMediaRate(saved.rate),
    autoPlay: oneOf(AUTO_PLAY, saved.autoPlay, 'restart'),
    onInactive: oneOf(ON_INACTIVE, saved.onInactive, 'pause'),
    onEnd: oneOf(ON_END, saved.onEnd, 'hold'),
    muteWhenHidden: saved.muteWhenHidden !== false,
  };
};
export const defaultMediaPlaybackSettings = (): MediaPlaybackSettings => normalizeMediaPlaybackSettings(undefined);
