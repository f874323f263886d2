import { mediaOwnerIdOf, type ScreenSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { changeEveryCanvas } from '../../scenes';

/** What a layer takes from its capture. Its place, crop, name and order are its own. */
export type ScreenIdentity = Pick<ScreenSource, 'captureKind' | 'desktopSourceId' | 'desktopSourceName' | 'withSound'>;

export const isScreenSourceConnected = (share: ScreenSource | undefined, stream: MediaStream | null): boolean => {
  if (!share || share.unresolved) return false;
  const isLive = stream?.getVideoTracks().some(({ readyState }) => readyState !== 'ended');
  return isLive || Boolean(share.desktopSourceId?.trim());
};

const sharesOf = ({
  screenShares,
  scenes,
  activeScene,
}: Pick<StudioState, 'screenShares' | 'scenes' | 'activeScene'>) => [
  ...screenShares,
  ...scenes.flatMap(({ id, composition }) => (id === activeScene ? [] : composition.screenShares)),
];

/** The shares of all canvases, also of the production that is set aside. The active scene's own record may be old. */
export const sharesOfProduction = (state: StudioState): ScreenSource[] => [
  ...sharesOf(state),
  ...(state.setAside ? sharesOf(state.setAside) : []),
];

/** A duplicate, and the same layer in a copied scene, show one capture: they get it and lose it together. */
const changeShares = (
  state: StudioState,
  ownerIds: readonly string[],
  change: (share: ScreenSource) => ScreenSource,
): StudioState => {
  const isMeant = (share: ScreenSource) => ownerIds.includes(mediaOwnerIdOf(share));
  return changeEveryCanvas(state, (canvas) =>
    canvas.screenShares.some(isMeant)
      ? { ...canvas, screenShares: canvas.screenShares.map((share) => (isMeant(share) ? change(share) : share)) }
      : canvas,
  );
};

/**
 * The slot keeps its id, and with it its place in every order and layout; Vero, which may show it already, gets the
 * picture without a TAKE. `name` is given when another screen replaces the slot's, whose crop would not suit it.
 */
export const adoptIntoSourceSlot = (
  state: StudioState,
  slot: ScreenSource,
  identity: ScreenIdentity,
  name?: string,
): StudioState =>
  changeShares(state, [mediaOwnerIdOf(slot)], (share) => ({
    ...share,
    ...identity,
    ...(name !== undefined && { crop: undefined, name: share.id === slot.id ? name : share.name }),
    desktopSourceIdHint: undefined,
    unresolved: undefined,
    waitsForChoice: undefined,
    error: undefined,
  }));

/** As after a restart: they keep their places and wait to be matched to a screen or window. */
export const vacateSlots = (state: StudioState, ownerIds: readonly string[]): StudioState =>
  changeShares(state, ownerIds, (share) => ({
    ...share,
    desktopSourceIdHint: share.desktopSourceId ?? share.desktopSourceIdHint,
    desktopSourceId: undefined,
    hasAudio: false,
    audioChannel: undefined,
    unresolved: true,
  }));
