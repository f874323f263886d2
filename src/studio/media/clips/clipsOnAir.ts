import type { MediaSource } from '../../composition';
import { isLooping, mediaPlaybackRange, type Playable, rateOf, type Transport } from '../transport/playback';

/** The clips that the audience sees or hears, by id. `isKept`: the clip plays on although its scene has left Vero. */
export type ClipsOnAir = Record<string, Transport & { isKept: boolean }>;

/**
 * The clips that another page had on air when it crashed, the time since it reported them, and whether its show had
 * begun.
 */
export type TakenOver = { clips: ClipsOnAir; toldForMs: number; hasBegun: boolean };

/** A player that starts at the very end would begin again from the start. */
const BEFORE_END_SEC = 0.1;

/**
 * Where a clip is after `passedMs`. If it has ended meanwhile, it starts just before its end, so that it ends as it was
 * set up.
 */
export const transportAfter = (
  { playing, positionSec }: Transport,
  source: MediaSource,
  { durationSec, settings }: Playable,
  passedMs: number,
): Transport => {
  if (!playing) return { playing, positionSec };
  const { startSec, endSec } = mediaPlaybackRange(settings, durationSec);
  const nowSec = positionSec + (passedMs / 1000) * rateOf(source);
  if (endSec === 0 || nowSec < endSec) return { playing, positionSec: nowSec };
  const isLoop = isLooping(settings);
  return {
    playing,
    positionSec: isLoop ? startSec + ((nowSec - startSec) % (endSec - startSec)) : endSec - BEFORE_END_SEC,
  };
};
