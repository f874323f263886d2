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
 * the position at which it will start on Vero, also while it plays on Preview.
 */
export const cueOf = (media: Playable, state: Transport, { isNext }: Pick<ClipUse, 'isNext'>): Cue | undefined => {
  if (state.playing && isLooping(media.settings))
    return { atSec: mediaPlaybackRange(media.settings, media.durationSec).startSec, isApart: false };
  const [command] = autoPlayCommands(media.settings);
  if (!isNext || !command) return undefined;
  const { seekTo } = reduceMediaPlayback(state, command, media);
  const isThere = !state.playing && seekTo === state.positionSec;
  return seekTo === undefined || isThere ? undefined : { atSec: seekTo, isApart: true };
};
