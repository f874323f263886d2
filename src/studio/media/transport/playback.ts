import { formatClock } from '../../../ui';
import {
  clampMediaPosition,
  clampMediaRate,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
  normalizeMediaTrim,
} from '../../composition';

/** The position of a clip, and whether it plays. */
export type Transport = { playing: boolean; positionSec: number };

export type MediaCommand =
  { type: 'play' | 'pause' | 'stop' | 'restart' | 'ended' } | { type: 'seek'; positionSec: number };

export type Playable = { durationSec: number; settings: MediaPlaybackSettings };
export const playableOf = ({ metadata, settings }: Pick<MediaSource, 'metadata' | 'settings'>): Playable => ({
  durationSec: normalizeMediaMetadata(metadata).durationSec,
  settings: normalizeMediaPlaybackSettings(settings),
});

/** `seekTo`: the position to jump to. `hide`: the clip leaves the picture. */
export type PlaybackResult = { state: Transport; seekTo?: number; hide?: true };

const AT_END_WITHIN_SEC = 0.05;

/** The part that plays. Its end is 0 only while the length of the file is not known. */
export const mediaPlaybackRange = (
  { startSec, endSec }: Pick<MediaPlaybackSettings, 'startSec' | 'endSec'>,
  durationSec: number,
) => {
  const trim = normalizeMediaTrim(startSec, endSec, durationSec);
  return { startSec: trim.startSec, endSec: trim.endSec || Math.max(0, durationSec) };
};

export const isLooping = ({ loop, onEnd }: MediaPlaybackSettings): boolean => loop || onEnd === 'loop';

const mediaEndAction = (
  positionSec: number,
  { startSec, endSec }: ReturnType<typeof mediaPlaybackRange>,
  settings: MediaPlaybackSettings,
): PlaybackResult => {
  const pauseAt = (at: number) => ({ state: { playing: false, positionSec: at }, seekTo: at });
  if (isLooping(settings)) return { state: { playing: true, positionSec: startSec }, seekTo: startSec };
  if (settings.onEnd === 'rewind') return pauseAt(startSec);
  const held = pauseAt(endSec || positionSec);
  return settings.onEnd === 'hide' ? { ...held, hide: true } : held;
};

export const reduceMediaPlayback = (state: Transport, command: MediaCommand, media: Playable): PlaybackResult => {
  const range = mediaPlaybackRange(media.settings, media.durationSec);
  const { startSec, endSec } = range;
  const within = (position: number): number =>
    Math.max(startSec, Math.min(clampMediaPosition(position, media.durationSec), endSec || Infinity));
  const positionSec = within(state.positionSec);
  const jump = (playing: boolean, to: number) => ({ state: { playing, positionSec: to }, seekTo: to });
  switch (command.type) {
    case 'play': {
      const isAtEnd = endSec > 0 && positionSec >= endSec - AT_END_WITHIN_SEC;
      // The part at which it stands may have been trimmed off since.
      if (isAtEnd || state.positionSec < startSec) return jump(true, startSec);
      return { state: { playing: true, positionSec } };
    }
    case 'pause':
      return { state: { playing: false, positionSec } };
    case 'stop':
      return jump(false, startSec);
    case 'restart':
      return jump(true, startSec);
    case 'seek':
      return jump(state.playing, within(command.positionSec));
    case 'ended':
      return mediaEndAction(positionSec, range, media.settings);
  }
};

/** Whether the clip stands where its end leaves it, perhaps since yesterday. */
export const hasEnded = ({ playing, positionSec }: Transport, { settings, durationSec }: Playable): boolean => {
  const { startSec, endSec } = mediaPlaybackRange(settings, durationSec);
  const restsAtSec = settings.onEnd === 'rewind' ? startSec : endSec;
  const isAtRest = endSec > 0 && Math.abs(positionSec - restsAtSec) < AT_END_WITHIN_SEC;
  return isAtRest && !playing && !isLooping(settings);
};

/**
 * "arrival": the clip has come on Vero. "scene": another scene that also has it has come there. "show": the first
 * destination receives the broadcast. "recording": a recording or a webinar has begun.
 */
export type Occasion = 'arrival' | 'scene' | 'show' | 'recording';

type ClipOnVero = {
  kind: MediaSource['kind'];
  /** Viewers heard it until now, on Vero or because it was kept. */
  isHeard: boolean;
  hasEnded: boolean;
  /** Nobody has started or stopped it since the Studio opened. */
  isUntouched: boolean;
};

/** Whether a clip that is on Vero does now what its "Auto Play" says. Otherwise it goes on, or stands, as it does. */
export const isAutoPlayDue = (
  occasion: Occasion,
  { kind, isHeard, hasEnded, isUntouched }: ClipOnVero,
  { playing }: Pick<Transport, 'playing'>,
  settings: MediaPlaybackSettings,
): boolean => {
  switch (occasion) {
    case 'arrival':
      return !(playing && isHeard);
    case 'scene':
      return kind === 'video' && hasEnded;
    case 'show':
      return !playing && (kind === 'video' || isLooping(settings));
    case 'recording':
      return isUntouched && isLooping(settings);
  }
};

/** What a clip does at such an occasion. */
export const autoPlayCommands = ({ autoPlay }: MediaPlaybackSettings): MediaCommand[] => {
  if (autoPlay === 'off') return [];
  return [{ type: autoPlay === 'resume' ? 'play' : 'restart' }];
};

/** What a clip does when Vero no longer shows it. */
export const inactiveCommands = ({ onInactive }: MediaPlaybackSettings): MediaCommand[] =>
  onInactive === 'keep' ? [] : [{ type: onInactive }];

/** The ids of the clips that Play, Pause and Stop control. */
export const mediaCommandTargets = (
  clips: readonly Pick<MediaSource, 'id' | 'enabled'>[],
  id: string,
  allClips: boolean,
): string[] => {
  const all = allClips ? clips.filter(({ enabled }) => enabled !== false).map((clip) => clip.id) : [];
  return [...new Set([...all, ...(id ? [id] : [])])];
};

/** "1:05", and from an hour on "1:02:05". */
export const formatMediaClock = (seconds: number): string => formatClock(seconds * 1000).replace(/^0(?=\d:)/, '');

export const rateOf = ({ settings }: Pick<MediaSource, 'settings'>): number => clampMediaRate(settings?.rate);
