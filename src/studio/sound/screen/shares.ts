import { type Composition, isLayerOn, mediaOwnerIdOf, type ScreenSource } from '../../composition';

export const LOOPBACK = 'loopback';
export const SYSTEM_LOOPBACK = 'system-loopback';

/**
 * A captured screen or window, however many layers show it. `origin`: its own sound or that of the whole computer;
 * `undefined` for a silent share.
 */
export type Share = { id: string; origin: string | undefined; isOnAir: boolean };

/** A browser delivers the sound with the picture, and does not say what is shared. */
export type BrowserSound = { track: MediaStreamTrack; isWholeComputer: boolean };
export type SoundOfShare = (ownerId: string) => BrowserSound | undefined;

/** A window only ever brings its own sound. The audience must not hear what else the computer plays. */
export const originOf = (layer: ScreenSource, soundOfShare: SoundOfShare): string | undefined => {
  const { desktopSourceId, withSound } = layer;
  if (desktopSourceId) {
    if (!withSound) return undefined;
    return desktopSourceId.startsWith('window:') ? desktopSourceId : SYSTEM_LOOPBACK;
  }
  const shared = soundOfShare(mediaOwnerIdOf(layer));
  return shared && (shared.isWholeComputer ? SYSTEM_LOOPBACK : `shared:${mediaOwnerIdOf(layer)}`);
};

type Layers = Pick<Composition, 'screenShares'>;
type Given = {
  edited: readonly Layers[];
  shown: readonly Layers[];
  isCaptured: (layer: ScreenSource) => boolean;
  soundOfShare: SoundOfShare;
};

/** The records on Vero are as old as their TAKE, so the first record with a source describes the share. */
export const listShares = ({ edited, shown, isCaptured, soundOfShare }: Given): Share[] => {
  const onAir = new Set(shown.flatMap(({ screenShares }) => screenShares.filter(isLayerOn).map(mediaOwnerIdOf)));
  const shares = new Map<string, Share>();
  for (const layer of [...edited, ...shown].flatMap(({ screenShares }) => screenShares)) {
    const id = mediaOwnerIdOf(layer);
    const origin = originOf(layer, soundOfShare);
    if ((layer.desktopSourceId || origin) && !shares.has(id) && isCaptured(layer))
      shares.set(id, { id, origin, isOnAir: onAir.has(id) });
  }
  return [...shares.values()];
};

/** The sound that the channel of all shares carries now. */
export type Heard = { origins: readonly string[]; isOnAir: boolean };

/**
 * Chooses the origins that are heard. A device that the operator has assigned replaces all shares, and the whole
 * computer's sound replaces all windows. Otherwise every window is heard, and each program once. While Vero shows no
 * share with sound, the shares of Preview move the meter. An origin that has stopped by itself keeps its place, and is
 * silent until it is back.
 */
export const pickHeard = (
  shares: readonly Share[],
  isTaken: (origin: string) => boolean,
  /** Two windows of one program have the same sound. */
  programOf: (origin: string) => unknown = (origin) => origin,
): Heard | undefined => {
  const among = (some: readonly Share[]): string[] => {
    if (some.length > 0 && isTaken(LOOPBACK)) return [LOOPBACK];
    const origins = some.flatMap(({ origin }) => (origin && isTaken(origin) ? [origin] : []));
    if (origins.includes(SYSTEM_LOOPBACK)) return [SYSTEM_LOOPBACK];
    const programs = origins.map(programOf);
    return origins.filter((_origin, at) => programs.indexOf(programs[at]) === at);
  };
  const onAir = among(shares.filter((share) => share.isOnAir));
  const origins = onAir.length > 0 ? onAir : among(shares);
  return origins.length > 0 ? { origins, isOnAir: onAir.length > 0 } : undefined;
};
