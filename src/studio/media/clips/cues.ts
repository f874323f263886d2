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
 * the position at which it will start on Vero.
 */
export const cueOf = (media: Playable, state: Transport, { isNext }: Pick<ClipUse, 'isNext'>): Cue | undefined => {
  if (state.playing)
    return isLooping(media.settings)
      ? { atSec: mediaPlaybackRange(media.settings, media.durationSec).startSec, isApart: false }
      : undefined;
  const [command] = autoPlayCommands(media.settings);
  if (!isNext || !command) return undefined;
  const { seekTo } = reduceMediaPlayback(state, command, media);
  return seekTo === undefined || seekTo === state.positionSec ? undefined : { atSec: seekTo, isApart: true };
};
