import { mediaOwnerIdOf, type ScreenSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { changeEveryCanvas } from '../../scenes';

/** The fields that a layer takes from its capture. It keeps its own place, crop, name and order. */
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

/**
 * The shares of all scenes, and of the production that is set aside. The active scene counts as it is on the canvas.
 */
export const sharesOfProduction = (state: StudioState): ScreenSource[] => [
  ...sharesOf(state),
  ...(state.setAside ? sharesOf(state.setAside) : []),
];

/** Changes all layers that show the same capture: duplicates, and the same layer in copied scenes. */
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
 * Connects a layer with its capture. The layer keeps its id, so it keeps its place, and Vero gets the picture without a
 * TAKE. Pass `name` if another screen replaces the former one, whose crop would not fit.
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

/** Disconnects the layers, as after a restart: they keep their places and wait for their screen or window. */
export const vacateSlots = (state: StudioState, ownerIds: readonly string[]): StudioState =>
  changeShares(state, ownerIds, (share) => ({
    ...share,
    desktopSourceIdHint: share.desktopSourceId ?? share.desktopSourceIdHint,
    desktopSourceId: undefined,
    hasAudio: false,
    audioChannel: undefined,
    unresolved: true,
  }));
