import { type Composition, mediaOwnerIdOf, type ScreenSource } from '../../composition';
import { isVisible } from '../graph/routes';

export const LOOPBACK = 'loopback';
export const SYSTEM_LOOPBACK = 'system-loopback';

/**
 * A screen or a window that is being captured, however many layers show it. `origin`: where its sound comes from, a
 * window's own or the shared loopback. None for a silent share.
 */
export type Share = { id: string; origin: string | undefined; isOnAir: boolean };

/** A window never brings more than its own sound: the rest of what the computer plays is not the audience's. */
export const originOf = ({ desktopSourceId = '', withSound }: Partial<ScreenSource>): string | undefined => {
  if (!withSound) return undefined;
  return desktopSourceId.startsWith('window:') ? desktopSourceId : SYSTEM_LOOPBACK;
};

type Layers = Pick<Composition, 'screenShares'>;

/** Records on Vero are as old as their TAKE, so a share is known by the first record that names its source. */
export const listShares = (
  edited: readonly Layers[],
  shown: readonly Layers[],
  isCaptured: (layer: ScreenSource) => boolean,
): Share[] => {
  const onAir = new Set(shown.flatMap(({ screenShares }) => screenShares.filter(isVisible).map(mediaOwnerIdOf)));
  const shares = new Map<string, Share>();
  for (const layer of [...edited, ...shown].flatMap(({ screenShares }) => screenShares)) {
    const id = mediaOwnerIdOf(layer);
    if (layer.desktopSourceId && !shares.has(id) && isCaptured(layer))
      shares.set(id, { id, origin: originOf(layer), isOnAir: onAir.has(id) });
  }
  return [...shares.values()];
};

export type Owner = { origin: string; kind: 'loopback' | 'bundled' | 'system-loopback'; isOnAir: boolean };

/**
 * Whose sound the one channel carries: a device that the operator has assigned, else a window's own, else the whole
 * computer's. What Vero shows comes first, so that a window in Preview is never heard in the place of one on air. An
 * origin that has stopped by itself keeps its place, and is silent until it is back.
 */
export const pickSystemAudioOwner = (shares: readonly Share[], isTaken: (origin: string) => boolean) => {
  const onAir = shares.filter(({ isOnAir }) => isOnAir);
  const among = (some: readonly Share[], isOnAir: boolean): Owner | undefined => {
    if (some.length > 0 && isTaken(LOOPBACK)) return { origin: LOOPBACK, kind: 'loopback', isOnAir };
    const origins = some.flatMap(({ origin }) => (origin && isTaken(origin) ? [origin] : []));
    const own = origins.find((origin) => origin !== SYSTEM_LOOPBACK);
    if (own) return { origin: own, kind: 'bundled', isOnAir };
    return origins.length > 0 ? { origin: SYSTEM_LOOPBACK, kind: 'system-loopback', isOnAir } : undefined;
  };
  return among(onAir, true) ?? among(shares, false);
};
