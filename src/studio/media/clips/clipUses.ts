import type { Composition, MediaSource } from '../../composition';
import type { OnAir } from '../../program';
import type { Audience } from '../../sound';

/** "playing": heard, but hidden from the canvas. */
export type MediaVisibilityMode = 'on' | 'playing' | 'off';

type Visibility = Pick<MediaSource, 'visible' | 'enabled' | 'stageHidden'>;

export const isActive = ({ visible, enabled }: Visibility): boolean => visible === true && enabled !== false;

export const mediaVisibilityMode = (source: Visibility): MediaVisibilityMode => {
  if (!isActive(source)) return 'off';
  return source.stageHidden ? 'playing' : 'on';
};

const NEXT_MODE = { on: 'playing', playing: 'off', off: 'on' } as const;

export const withNextMode = (source: MediaSource): MediaSource => {
  const mode = NEXT_MODE[mediaVisibilityMode(source)];
  return { ...source, enabled: true, visible: mode !== 'off', stageHidden: mode === 'playing', isOver: false };
};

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
  audience: Audience;
};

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
      audience: audienceOf(taken, keptIds.has(id), here),
    };
  });
};
