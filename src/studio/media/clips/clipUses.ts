import type { Composition, MediaSource } from '../../composition';
import type { OnAir } from '../../program';
import { hasAudience, type StudioState } from '../../runtime';
import type { Audience } from '../../sound';

/** "playing": heard, but hidden from the canvas. */
export type MediaVisibilityMode = 'on' | 'playing' | 'off';

type Visibility = Pick<MediaSource, 'visible' | 'enabled' | 'stageHidden'>;

export const isActive = ({ visible, enabled }: Visibility): boolean => visible === true && enabled !== false;

export const mediaVisibilityMode = (source: Visibility): MediaVisibilityMode => {
  if (!isActive(source)) return 'off';
  return source.stageHidden ? 'playing' : 'on';
};

/**
 * Whether a film that is added now is usually a replay. A recording alone may be a test, but not while the replay buffer
 * runs beside it.
 */
export const isReplayTime = (state: StudioState): boolean =>
  hasAudience(state) || (state.isRecordingLocal && state.isReplayRunning);

const shown = (clip: MediaSource, playsOnce: boolean): MediaSource => ({
  ...clip,
  visible: true,
  enabled: true,
  stageHidden: clip.isSoundOnly === true,
  isOver: false,
  playsOnce,
});

/** A film that was off plays once. One that has hidden itself belongs to its scene as before. */
export const shownByPlay = (clip: MediaSource): MediaSource =>
  shown(clip, clip.kind === 'video' && (clip.playsOnce === true || !clip.isOver));

/**
 * A press of the eye. Only a clip that plays has a sound to keep. The eye never makes a film play once, and outside a
 * show it makes a replay a film of its scene. When it switches a clip off, that also ends "Sound only": the next press
 * shows the film.
 */
export const withNextMode = (clip: MediaSource, isPlaying: boolean, staysReplay: boolean): MediaSource => {
  const mode = mediaVisibilityMode(clip);
  if (mode === 'off') return shown(clip, staysReplay && clip.playsOnce === true);
  const keepsSound = mode === 'on' && (isPlaying || clip.kind === 'audio');
  return { ...clip, visible: keepsSound, stageHidden: keepsSound, isOver: false, isSoundOnly: false };
};

/** For a film of which only the sound is wanted. One that is off stays off. */
export const withSoundOnly = (film: MediaSource, isOn: boolean): MediaSource => ({
  ...film,
  isSoundOnly: isOn,
  stageHidden: isOn,
});

/**
 * A film with "Hide source" has ended. One that plays once, or by hand, does not come back with its scene. What the eye
 * has hidden while the film played is seen the next time.
 */
export const hiddenAtEnd = (film: MediaSource): MediaSource => ({
  ...film,
  visible: false,
  stageHidden: film.isSoundOnly === true,
  isOver: !film.playsOnce && film.settings?.autoPlay !== 'off',
});

/** How the production uses a clip now. */
export type ClipUse = {
  source: MediaSource;
  isEdited: boolean;
  isActiveHere: boolean;
  /** One press puts it on air. */
  isNext: boolean;
  /** On Vero, or fading to it. */
  isOnAir: boolean;
  /** The audience's picture still holds it. */
  isHeld: boolean;
  isSeen: boolean;
  /** Only a scene that waits has it. */
  isWaiting: boolean;
  audience: Audience;
};

/**
 * Nobody would notice that the clip plays. What is heard while it is hidden may stay so, but for a film that has hidden
 * itself.
 */
export const isOff = ({ source, isActiveHere, isOnAir, audience }: ClipUse): boolean =>
  !isActiveHere && !isOnAir && (audience === 'nobody' || source.settings?.onEnd === 'hide');

type Canvas = Pick<Composition, 'mediaSources'>;
type Given = {
  edited: Canvas;
  onAir: OnAir;
  /** The waiting scenes that one press puts on air. */
  withinReach: readonly Canvas[];
  /** Clips that have left Vero but are still heard there. */
  keptIds: ReadonlySet<string>;
  /** The last record of each clip that was edited here. The one on Vero may be older. */
  lastKnown: ReadonlyMap<string, MediaSource>;
};

const clipIn = ({ mediaSources }: Canvas, id: string) => mediaSources.find((source) => source.id === id);

const audienceOf = (taken: MediaSource | undefined, isKept: boolean, edited: MediaSource | undefined): Audience => {
  const isLetThrough = (source: MediaSource) => isActive(source) || source.settings?.muteWhenHidden === false;
  if (isKept || (taken && isLetThrough(taken))) return 'everybody';
  return edited && isLetThrough(edited) ? 'operator' : 'nobody';
};

/**
 * Lists every clip that somebody sees or hears, or could start: the clips of Preview and Vero, those still playing
 * after they left Vero, and those that must be ready for it.
 */
export const listClipUses = ({ edited, onAir, withinReach, keptIds, lastKnown }: Given): ClipUse[] => {
  const held = [onAir.composition, ...onAir.outgoing];
  const ids = new Set([
    ...[edited, ...held, ...withinReach].flatMap(({ mediaSources }) => mediaSources.map(({ id }) => id)),
    ...keptIds,
  ]);
  return [...ids].flatMap((id) => {
    const here = clipIn(edited, id);
    const there = held.flatMap((canvas) => clipIn(canvas, id) ?? []);
    const next = [edited, ...withinReach].flatMap((canvas) => clipIn(canvas, id) ?? []);
    const latest = here ?? lastKnown.get(id) ?? there[0] ?? next[0];
    if (!latest) return [];
    const taken = clipIn(onAir.composition, id);
    // Undo may bring back another file on Preview. Vero keeps its own until the TAKE.
    const isOtherFile = taken !== undefined && taken.filePath !== latest.filePath;
    const source = isOtherFile ? { ...latest, filePath: taken.filePath, metadata: taken.metadata } : latest;
    const isOnAir = taken !== undefined && isActive(taken);
    return {
      source,
      isEdited: here !== undefined,
      isActiveHere: here !== undefined && isActive(here),
      isNext: !isOnAir && next.some(isActive),
      isOnAir,
      isHeld: there.some(isActive),
      isSeen: [...there, ...next].some((one) => mediaVisibilityMode(one) === 'on'),
      isWaiting: !here && there.length === 0 && !keptIds.has(id),
      audience: audienceOf(taken, keptIds.has(id), here),
    };
  });
};
