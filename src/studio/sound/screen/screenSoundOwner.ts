import { type Composition, mediaOwnerIdOf, type ScreenSource } from '../../composition';
import { isVisible } from '../graph/routes';

export const LOOPBACK = 'loopback';
export const SYSTEM_LOOPBACK = 'system-loopback';

/** A screen or a window that is being captured, however many layers show it. */
export type Share = { id: string; desktopSourceId: string; isOnAir: boolean };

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
    const [id, { desktopSourceId }] = [mediaOwnerIdOf(layer), layer];
    if (desktopSourceId && !shares.has(id) && isCaptured(layer))
      shares.set(id, { id, desktopSourceId, isOnAir: onAir.has(id) });
  }
  return [...shares.values()];
};

/** `origin`: where this share's sound comes from, a window's own or the shared loopback. None for a silent share. */
export type SoundingShare = Share & { origin: string | undefined };
export type Owner = { origin: string; kind: 'loopback' | 'bundled' | 'system-loopback'; isOnAir: boolean };

/**
 * Whose sound the one channel carries: a device that the operator has assigned, else a window's own, else the whole
 * computer's. What Vero shows comes first, so that a window in Preview is never heard in the place of one on air.
 */
export const pickSystemAudioOwner = (shares: readonly SoundingShare[], isOpen: (origin: string) => boolean) => {
  const onAir = shares.filter(({ isOnAir }) => isOnAir);
  const among = (some: readonly SoundingShare[], isOnAir: boolean): Owner | undefined => {
    if (some.length > 0 && isOpen(LOOPBACK)) return { origin: LOOPBACK, kind: 'loopback', isOnAir };
    const origins = some.flatMap(({ origin }) => (origin && isOpen(origin) ? [origin] : []));
    const own = origins.find((origin) => origin !== SYSTEM_LOOPBACK);
    if (own) return { origin: own, kind: 'bundled', isOnAir };
    return origins.length > 0 ? { origin: SYSTEM_LOOPBACK, kind: 'system-loopback', isOnAir } : undefined;
  };
  return among(onAir, true) ?? among(shares, false);
};
