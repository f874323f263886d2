/*
 * Turns the page's description of a recording into complete, bounded metadata, and that metadata
 * into the tags of the file. Normalizing replaces what is missing or malformed by a default, an
 * empty text or 0, and the tag list then leaves out the empty values.
 */
import { MAKER_LABEL, type RecordingDescription } from '../../bridge/media/recording';

/** An empty text or 0 means "not given". */
export type RecordingMetadata = Required<RecordingDescription> & { comment: string; encodedBy: string };

const LONGEST_TEXT = 160;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out.
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]+/g;

/**
 * A run of control characters becomes one space, so a line break does not glue two words together.
 * Text of blanks alone gives the fallback.
 */
const cleanText = (value: unknown, fallback: string): string => {
  const text = String(value ?? '').replace(CONTROL_CHARACTERS, ' ');
  return (text.trim() || fallback).slice(0, LONGEST_TEXT);
};

/**
 * Gives a whole number from 0 to highest: 29.97 becomes 30, and 500 with a limit of 240 becomes
 * 240. Infinity gives 0, not highest.
 */
const cleanNumber = (value: unknown, highest: number): number => {
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? Math.min(Math.round(number), highest) : 0;
};

export const normalizeRecordingMetadata = (given: RecordingDescription | undefined): RecordingMetadata => ({
  title: cleanText(given?.title, 'VarNelo Vero recording'),
  artist: cleanText(given?.artist, MAKER_LABEL),
  comment: 'Recorded with VarNelo Studio',
  encodedBy: 'VarNelo Studio',
  orientation: ['portrait', 'landscape'].find((known) => known === given?.orientation) ?? '',
  resolution: String(given?.resolution).match(/^\d{2,5}x\d{2,5}$/)?.[0] ?? '',
  fps: cleanNumber(given?.fps, 240),
  videoBitrateKbps: cleanNumber(given?.videoBitrateKbps, 1_000_000),
  audioBitrateKbps: cleanNumber(given?.audioBitrateKbps, 10_000),
});

/** The tags of the finished file, except its creation time. They are written first, and checked afterwards. */
export const metadataTags = (metadata: RecordingMetadata): [name: string, value: string][] =>
  Object.entries({
    title: metadata.title,
    artist: metadata.artist,
    comment: metadata.comment,
    encoded_by: metadata.encodedBy,
    varnelo_orientation: metadata.orientation,
    varnelo_resolution: metadata.resolution,
    varnelo_fps: metadata.fps,
    varnelo_video_bitrate_kbps: metadata.videoBitrateKbps,
    varnelo_audio_bitrate_kbps: metadata.audioBitrateKbps,
  }).flatMap(([name, value]) => (value ? [[name, String(value)]] : []));
