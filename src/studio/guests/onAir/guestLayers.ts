import { type Composition, orderWithGuests, type RemoteSource } from '../../composition';
import {
  guestNameOf,
  isAdmitted,
  isContributor,
  isGuestGone,
  isInviteSlot,
  isOnStage,
  isRtmpInput,
  isSharedScreen,
  partOf,
  placeRemoteTile,
  type RelayRecord,
  remoteLayerId,
  sharerIdOf,
} from '../../remote';
import type { StudioState } from '../../runtime';
import { beforeFirstTile, changeEveryCanvas, patchRecord } from '../../scenes';

/** The canvas of a webinar has only the people on its stage. */
const hasPlace = (relay: RelayRecord, state: StudioState): boolean => {
  if (state.system !== 'varbinar') return partOf(relay, state) === 'by group';
  if (!isSharedScreen(relay)) return partOf(relay, state) === 'picture and voice' && isAdmitted(relay);
  // An attendee who may share a screen is not seen, but the screen is.
  const sharer = state.relays.find(({ id }) => id === sharerIdOf(relay.id));
  return !sharer || Boolean(sharer.webinarRole) || isOnStage(sharer);
};

/**
 * People who wait to join are listed, too: showing them lets them in. An encoder is listed once the operator has added
 * it.
 */
const isListed = (relay: RelayRecord, state: StudioState): boolean =>
  isRtmpInput(relay)
    ? relay.activated === true
    : isContributor(relay) && !isInviteSlot(relay) && !isGuestGone(relay) && hasPlace(relay, state);

/** Ignores `offStage`: somebody on a webinar's stage counts as shown even without a tile, because they are heard. */
const isShown = ({ visible, enabled }: RemoteSource): boolean => visible === true && enabled !== false;

const isOf = (relayId: string) => (layer: RemoteSource) => layer.relayId === relayId;
export const isGuestShown = ({ remoteSources }: Pick<Composition, 'remoteSources'>, relayId: string): boolean =>
  remoteSources.some((layer) => layer.relayId === relayId && isShown(layer));

/** A shared screen appears if its guest is shown. In a webinar, everybody on the stage appears. */
export const comesWithSharer = (relay: RelayRecord, state: StudioState): boolean =>
  state.system === 'varbinar'
    ? !isRtmpInput(relay)
    : isSharedScreen(relay) && isGuestShown(state, sharerIdOf(relay.id));

/** They are back in the audience of a webinar. They keep their place in Studio's own scenes. */
export const hasLeftStage = (relay: RelayRecord, state: StudioState): boolean =>
  state.system === 'varbinar' && isContributor(relay) && !isGuestGone(relay) && !hasPlace(relay, state);

/** Notes the size of the picture that arrives. Where the guest stands does not depend on it. */
const withPictureOf = (layer: RemoteSource, { videoWidth, videoHeight }: RelayRecord): RemoteSource =>
  videoWidth && videoHeight ? patchRecord(layer, { videoWidth, videoHeight }) : layer;

/**
 * Adds a layer for every guest who has none on this canvas. The layer is hidden, so that opening a scene puts nobody on
 * air.
 */
export const withGuestsListed = (state: StudioState): StudioState => {
  const layers = state.remoteSources.flatMap((layer) => {
    const relay = state.relays.find(({ id }) => id === layer.relayId);
    if (relay && hasLeftStage(relay, state)) return [];
    return relay ? withPictureOf(layer, relay) : layer;
  });
  let hasNews =
    layers.length < state.remoteSources.length || layers.some((layer, index) => layer !== state.remoteSources[index]);
  for (const relay of state.relays.filter((one) => isListed(one, state))) {
    if (layers.some(isOf(relay.id))) continue;
    hasNews = true;
    const id = remoteLayerId(relay.id);
    const tile: RemoteSource = {
      ...placeRemoteTile(state.orientation, layers, relay.contributionId || relay.id),
      id,
      mediaOwnerId: id,
      relayId: relay.id,
      name: guestNameOf(relay),
      rotation: 0,
      visible: comesWithSharer(relay, state),
      enabled: true,
      ...beforeFirstTile(state),
    };
    layers.push(withPictureOf(tile, relay));
  }
  return hasNews ? { ...state, remoteSources: layers } : state;
};

/** Whoever comes back under another name is listed by it. Several layers of a guest have names of their own. */
export const withGuestNamed = <Each extends Composition>(canvas: Each, relay: RelayRecord): Each => {
  const [layer, ...others] = canvas.remoteSources.filter(isOf(relay.id));
  const name = guestNameOf(relay);
  if (!layer || others.length > 0 || layer.name === name) return canvas;
  return { ...canvas, remoteSources: canvas.remoteSources.map((one) => (one === layer ? { ...one, name } : one)) };
};

/** Notes the guests of Studio's own show, who may come back until it ends. */
export const withGuestsMet = (state: StudioState): StudioState => {
  // Neither an invitation, nor an encoder, nor a shared screen has a contribution of its own.
  const isNew = (relay: RelayRecord) =>
    Boolean(relay.contributionId) && !(relay.id in state.metGuests) && partOf(relay, state) === 'by group';
  const news = state.relays
    .filter(isNew)
    .map(({ id, productionId = '' }) => [id, { at: Date.now(), productionId }] as const);
  return news.length > 0 ? { ...state, metGuests: { ...state.metGuests, ...Object.fromEntries(news) } } : state;
};

/** The canvas of the open scene is in the state itself, those of the others are in `scenes`. */
const inScene = (state: StudioState, sceneId: string, change: <Each extends Composition>(canvas: Each) => Each) => {
  if (sceneId === state.activeScene) return change(state);
  return {
    ...state,
    scenes: state.scenes.map((scene) =>
      scene.id === sceneId ? { ...scene, composition: change(scene.composition) } : scene,
    ),
  };
};

/** Shows the guest's first layer, or hides all of their layers. */
export const showGuestOn = <Each extends Composition>(canvas: Each, relayId: string, visible: boolean): Each => {
  if (isGuestShown(canvas, relayId) === visible) return canvas;
  const first = canvas.remoteSources.find(isOf(relayId));
  const changes = (layer: RemoteSource) => (visible ? layer === first : layer.relayId === relayId);
  const remoteSources = canvas.remoteSources.map((layer) => (changes(layer) ? { ...layer, visible } : layer));
  return { ...canvas, remoteSources };
};
export const showGuestInScene = (state: StudioState, sceneId: string, relayId: string, visible: boolean): StudioState =>
  inScene(state, sceneId, (canvas) => showGuestOn(canvas, relayId, visible));

/** Brings the layer to the front, because a clip that fills the frame would hide the newcomer. Titles stay readable. */
export const enterGuestOn = <Each extends Composition>(canvas: Each, relayId: string): Each => {
  const shown = showGuestOn(canvas, relayId, true);
  const layer = shown.remoteSources.find((one) => one.relayId === relayId && isShown(one));
  return layer ? { ...shown, layerOrder: orderWithGuests(shown, [layer.id]) } : shown;
};
export const enterGuestInScene = (state: StudioState, sceneId: string, relayId: string): StudioState =>
  inScene(state, sceneId, (canvas) => enterGuestOn(canvas, relayId));

/** The scenes whose canvas shows the guest. */
export const scenesShowing = (state: StudioState, relayId: string): string[] => [
  ...(isGuestShown(state, relayId) ? [state.activeScene] : []),
  ...state.scenes
    .filter(({ id, composition }) => id !== state.activeScene && isGuestShown(composition, relayId))
    .map(({ id }) => id),
];

/**
 * Whether the open scene shows a guest as soon as they are let in. Who comes back later stands only where they stood
 * before, and nowhere if the operator had taken them out of the picture.
 */
export const isShownOnceLetIn = ({ hiddenGuests, activeScene }: StudioState, relayId: string): boolean => {
  const place = hiddenGuests[relayId];
  if (!place) return true;
  return !place.isByHand && (place.scenes.length === 0 || place.scenes.includes(activeScene));
};

/** Hides them in every scene, so that opening another scene does not bring them back, and notes where they stood. */
export const hideGuestInScenes = (state: StudioState, relayId: string, isByHand: boolean): StudioState => {
  const before = state.hiddenGuests[relayId];
  const scenes = [...(before?.scenes ?? []), ...scenesShowing(state, relayId)];
  const place = { scenes, isByHand: isByHand || before?.isByHand === true };
  return [state.activeScene, ...state.scenes.map(({ id }) => id)].reduce(
    (now, sceneId) => showGuestInScene(now, sceneId, relayId, false),
    { ...state, hiddenGuests: { ...state.hiddenGuests, [relayId]: place } },
  );
};

const without = <Note>(notes: Readonly<Record<string, Note>>, ids: readonly string[]): Record<string, Note> =>
  Object.fromEntries(Object.entries(notes).filter(([id]) => !ids.includes(id)));
export const withoutHidden = (state: StudioState, relayIds: readonly string[]): StudioState => ({
  ...state,
  hiddenGuests: without(state.hiddenGuests, relayIds),
});

/** Forgets guests who will not come back, and removes their layers from every scene. */
export const withoutGuests = (state: StudioState, relayIds: readonly string[]): StudioState => {
  const isGone = ({ relayId = '' }: RemoteSource) => relayIds.includes(relayId);
  const clear = <Each extends Composition>(canvas: Each): Each => {
    const gone = canvas.remoteSources.filter(isGone).map(({ id }) => id);
    if (gone.length === 0) return canvas;
    return {
      ...canvas,
      remoteSources: canvas.remoteSources.filter((layer) => !isGone(layer)),
      layerOrder: canvas.layerOrder.filter((id) => !gone.includes(id)),
    };
  };
  const absentGuests = state.absentGuests.filter(({ id }) => !relayIds.includes(id));
  const metGuests = without(state.metGuests, relayIds);
  return changeEveryCanvas({ ...withoutHidden(state, relayIds), absentGuests, metGuests }, clear);
};
