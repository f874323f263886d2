import { type Composition, mediaOwnerIdOf, type ScreenSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { canvasesOf, changeEveryCanvas } from '../../scenes';

/** The fields that a layer takes from its capture. It keeps its own place, crop, name and order. */
export type ScreenIdentity = Pick<ScreenSource, 'captureKind' | 'desktopSourceId' | 'desktopSourceName' | 'withSound'>;

export const isScreenSourceConnected = (share: ScreenSource | undefined, stream: MediaStream | null): boolean => {
  if (!share || share.unresolved) return false;
  const isLive = stream?.getVideoTracks().some(({ readyState }) => readyState !== 'ended');
  return isLive || Boolean(share.desktopSourceId?.trim());
};

/** The shares of each scene, and of the production that is set aside. Those on the canvas come first. */
export const sharesOfScenes = (state: StudioState): ScreenSource[][] =>
  [...canvasesOf(state), ...(state.setAside ? canvasesOf(state.setAside) : [])].map(({ screenShares }) => screenShares);
export const sharesOfProduction = (state: StudioState): ScreenSource[] => sharesOfScenes(state).flat();

/** The share waits for its screen or window, which may be found without the operator. */
export const isWaiting = ({ unresolved, waitsForChoice }: ScreenSource): boolean =>
  unresolved === true && !waitsForChoice;

/** Changes all layers that show the same capture: duplicates, and the same layer in copied scenes. */
const changeShares =
  (ownerIds: readonly string[], change: (share: ScreenSource) => ScreenSource) =>
  <Canvas extends Composition>(canvas: Canvas): Canvas => {
    const isMeant = (share: ScreenSource) => ownerIds.includes(mediaOwnerIdOf(share));
    if (!canvas.screenShares.some(isMeant)) return canvas;
    return { ...canvas, screenShares: canvas.screenShares.map((share) => (isMeant(share) ? change(share) : share)) };
  };

/**
 * Connects layers with their capture. They keep their ids, so they keep their places. Pass `renamed` if another screen
 * replaces the former one, whose crop would not fit.
 */
export const withCapture = (
  ownerIds: readonly string[],
  identity: ScreenIdentity,
  renamed?: Pick<ScreenSource, 'id' | 'name'>,
) =>
  changeShares(ownerIds, (share) => ({
    ...share,
    ...identity,
    ...(renamed && { crop: undefined, name: share.id === renamed.id ? renamed.name : share.name }),
    desktopSourceIdHint: undefined,
    unresolved: undefined,
    waitsForChoice: undefined,
    error: undefined,
  }));

/** Disconnects the layers, as after a restart: they keep their places and wait for their screen or window. */
export const vacateSlots = (state: StudioState, ownerIds: readonly string[]): StudioState =>
  changeEveryCanvas(
    state,
    changeShares(ownerIds, (share) => ({
      ...share,
      desktopSourceIdHint: share.desktopSourceId ?? share.desktopSourceIdHint,
      desktopSourceId: undefined,
      hasAudio: false,
      audioChannel: undefined,
      unresolved: true,
    })),
  );
