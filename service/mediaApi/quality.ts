/*
 * Turns the wished quality into numbers within fixed limits, with a default for what is missing.
 */
import { asFields, asNumber, asText, type Fields } from '../http/fields';
import type { BroadcastVideo } from '../media';

/**
 * The default steps in before the limits apply: for 15, 60, 30 a missing value gives 30, and 75
 * gives 60.
 */
const clamp = (value: number | undefined, lowest: number, highest: number, otherwise: number): number =>
  Math.round(Math.min(highest, Math.max(lowest, value ?? otherwise)));

/** Reads the quality that the Studio asks for, within the limits of this service. */
export const readQuality = (body: Fields): { video: BroadcastVideo; audioBitrateKbps: number } => {
  const quality = asFields(body.quality);
  // Text in another form, such as "1080p", falls back to 1280 by 720.
  const sides = (
    asText(quality.resolution)
      .match(/^(\d{2,4})x(\d{2,4})$/)
      ?.slice(1) ?? ['1280', '720']
  ).map(Number);
  // Sorted, because isLandscape alone decides the orientation: "720x1280" without that field gives
  // 1280 by 720.
  const [short, long] = [Math.min(...sides), Math.max(...sides)].map((side) => clamp(side, 144, 3840, 720));
  const [width = 1280, height = 720] = body.isLandscape === false ? [short, long] : [long, short];
  return {
    video: {
      width,
      height,
      frameRate: clamp(asNumber(quality.fps), 15, 60, 30),
      maxBitrateKbps: clamp(asNumber(quality.videoBitrate), 500, 20_000, 4500),
    },
    audioBitrateKbps: clamp(asNumber(quality.audioBitrate), 32, 320, 128),
  };
};
