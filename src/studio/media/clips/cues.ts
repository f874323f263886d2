import type { Cue } from '../player/clipPlayer';
import {
  autoPlayCommands,
  isLooping,
  mediaPlaybackRange,
  type Playable,
  reduceMediaPlayback,
  type Transport,
} from '../transport/playback';
import type { ClipUse } from './clipUses';

/**
 * The position to which a clip will jump next, so that it can be ready there: the in point of a loop or, before a TAKE,
 * the position at which it will start on Vero, also while it plays on Preview. One that stands on Vero may begin with
 * the show.
 */
export const cueOf = (
  media: Playable,
  state: Transport,
  { isNext, isOnAir }: Pick<ClipUse, 'isNext' | 'isOnAir'>,
): Cue | undefined => {
  if (state.playing && isLooping(media.settings))
    return { atSec: mediaPlaybackRange(media.settings, media.durationSec).startSec, isApart: false };
  const [command] = autoPlayCommands(media.settings);
  const mayBegin = isNext || (isOnAir && !state.playing);
  if (!mayBegin || !command) return undefined;
  const { seekTo } = reduceMediaPlayback(state, command, media);
  const isThere = !state.playing && seekTo === state.positionSec;
  return seekTo === undefined || isThere ? undefined : { atSec: seekTo, isApart: isNext };
};
