import { type CanvasSource, type Composition, orderWithGuests, type RemoteSource, seenGuest } from '../../composition';
import {
  guestNameOf,
  isAdmitted,
  isContributor,
  isGuestGone,
  isInviteSlot,
  isOnStage,
  isRtmpInput,
  isSharedScreen,
  keepUnchanged,
  partOf,
  placeRemoteTile,
  type RelayRecord,
  remoteLayerId,
  sharerIdOf,
} from '../../remote';
import type { StudioState } from '../../runtime';
import { beforeFirstTile, canvasesOf, changeEveryCanvas, type Production, patchRecord } from '../../scenes';
import type { MetGuest } from '../state';

/** The guest, or the one who shares this screen. */
const personOf = (relay: RelayRecord, { relays }: Pick<StudioState, 'relays'>): RelayRecord | undefined =>
  isSharedScreen(relay) ? relays.find(({ id }) => id === sharerIdOf(relay.id)) : relay;

/** They have been let in, and are not in the webinar of another Studio. */
const isInside = (relay: RelayRecord, state: StudioState): boolean => {
  const person = personOf(relay, state);
  return person !== undefined && isAdmitted(person) && !isGuestGone(relay) && partOf(person, state) !== 'elsewhere';
};

/** The canvas of a webinar has only the people on its stage. */
const isOnWebinarStage = (relay: RelayRecord, state: StudioState): boolean => {
  if (!isSharedScreen(relay)) return partOf(relay, state) === 'picture and voice' && isAdmitted(relay);
  // An attendee who may share a screen is not seen, but the screen is.
  const sharer = personOf(relay, state);
  return !sharer || Boolean(sharer.webinarRole) || isOnStage(sharer);
};

/** Guests get a place once they are let in, and an encoder once the operator has added it. */
const isPlaced = (relay: RelayRecord, state: StudioState): boolean => {
  if (isRtmpInput(relay)) return relay.activated === true;
  if (!isContributor(relay) || isInviteSlot(relay) || isGuestGone(relay)) return false;
  return state.system === 'varbinar' ? isOnWebinarStage(relay, state) : isInside(relay, state);
};

/** Ignores `offStage`: somebody on a webinar's stage counts as shown even without a tile, because they are heard. */
export const isShown = ({ visible, enabled }: RemoteSource): boolean => visible === true && enabled !== false;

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
  state.system === 'varbinar' && isContributor(relay) && !isGuestGone(relay) && !isOnWebinarStage(relay, state);

/** Notes the size of the picture that arrives. Where the guest stands does not depend on it. */
const withPictureOf = (layer: RemoteSource, { videoWidth, videoHeight }: RelayRecord): RemoteSource =>
  videoWidth && videoHeight ? patchRecord(layer, { videoWidth, videoHeight }) : layer;

/** A new tile avoids guests who are here, also hidden ones, and the cameras and pictures that are seen. */
const occupiedOn = (canvas: Composition, state: StudioState): CanvasSource[] => {
  const { remoteSources, cameraSources, imageLayers, orientation } = canvas;
  const here = new Set([...state.relays, ...state.absentGuests].map(({ id }) => id));
  const guests = remoteSources
    .filter(({ relayId = '' }) => here.has(relayId))
    .map((guest) => seenGuest(guest, orientation));
  return [...guests, ...[...cameraSources, ...imageLayers].filter(({ visible }) => visible !== false)];
};

/** Adds a layer for a guest who has none on this canvas. It is hidden, so that opening a scene puts nobody on air. */
export const withLayerFor = <Each extends Composition>(canvas: Each, relay: RelayRecord, state: StudioState): Each => {
  if (canvas.remoteSources.some(isOf(relay.id))) return canvas;
  const id = remoteLayerId(relay.id);
  const layer: RemoteSource = {
    ...placeRemoteTile(canvas.orientation, occupiedOn(canvas, state), relay.contributionId || relay.id),
    id,
    mediaOwnerId: id,
    relayId: relay.id,
    name: guestNameOf(relay),
    rotation: 0,
    visible: comesWithSharer(relay, state),
    enabled: true,
    ...beforeFirstTile(state),
  };
  return { ...canvas, remoteSources: [...canvas.remoteSources, withPictureOf(layer, relay)] };
};

/** Lists every guest on the open canvas, and notes the sizes of their pictures. */
export const withGuestsListed = (state: StudioState): StudioState => {
  const layers = state.remoteSources.flatMap((layer) => {
    const relay = state.relays.find(({ id }) => id === layer.relayId);
    if (relay && hasLeftStage(relay, state)) return [];
    return relay ? withPictureOf(layer, relay) : layer;
  });
  const hasNews =
    layers.length < state.remoteSources.length || layers.some((layer, index) => layer !== state.remoteSources[index]);
  return state.relays
    .filter((relay) => isPlaced(relay, state))
    .reduce((now, relay) => withLayerFor(now, relay, now), hasNews ? { ...state, remoteSources: layers } : state);
};

/** Whoever comes back under another name is listed by it. Several layers of a guest have names of their own. */
export const withGuestNamed = <Each extends Composition>(canvas: Each, relay: RelayRecord): Each => {
  const [layer, ...others] = canvas.remoteSources.filter(isOf(relay.id));
  const name = guestNameOf(relay);
  if (!layer || others.length > 0 || layer.name === name) return canvas;
  return { ...canvas, remoteSources: canvas.remoteSources.map((one) => (one === layer ? { ...one, name } : one)) };
};

/** How exactly Studio knows when a guest was last here. Each note is saved. */
const NOTED_EVERY_MS = 60 * 60_000;

const layersIn = (production: Production): RemoteSource[] =>
  canvasesOf(production).flatMap(({ remoteSources }) => remoteSources);
/** The layers of all guests, also in the production that is set aside. */
export const everyGuestLayer = (state: StudioState): RemoteSource[] => [
  ...layersIn(state),
  ...(state.setAside ? layersIn(state.setAside) : []),
];

export const isInScenes = (state: StudioState, relayId: string): boolean =>
  layersIn(state).some((layer) => layer.relayId === relayId && isShown(layer));

/** Notes the guests of Studio's own show, who may come back until it ends. */
export const withGuestsMet = (state: StudioState): StudioState => {
  const now = Date.now();
  const noted = (relay: RelayRecord, met: MetGuest | undefined): MetGuest => ({
    productionId: relay.productionId ?? '',
    userId: relay.contributorUserId ?? '',
    inviteId: relay.inviteId ?? '',
    isLetInHere: met?.isLetInHere || relay.isLetInHere === true,
    cameAt: met?.cameAt ?? now,
    letInAt: met?.letInAt || (isAdmitted(relay) ? now : 0),
    wasShown: met?.wasShown || isInScenes(state, relay.id),
    at: met && now - met.at < NOTED_EVERY_MS ? met.at : now,
  });
  const news = state.relays
    // Neither an invitation, nor an encoder, nor a shared screen has a contribution of its own.
    .filter((relay) => relay.contributionId && partOf(relay, state) === 'by group')
    .map(
      (relay) => [relay.id, keepUnchanged(state.metGuests[relay.id], noted(relay, state.metGuests[relay.id]))] as const,
    )
    .filter(([id, met]) => met !== state.metGuests[id]);
  return news.length > 0 ? { ...state, metGuests: { ...state.metGuests, ...Object.fromEntries(news) } } : state;
};

const withLayersOf = <Each extends Composition>(
  canvas: Each,
  relayId: string,
  change: (layer: RemoteSource) => RemoteSource,
): Each => {
  const remoteSources = canvas.remoteSources.map((layer) => (layer.relayId === relayId ? change(layer) : layer));
  const hasNews = remoteSources.some((layer, index) => layer !== canvas.remoteSources[index]);
  return hasNews ? { ...canvas, remoteSources } : canvas;
};

/** Takes a guest out of the picture, and notes on the layer whom it awaits. Each copy of the scene has that note, too. */
export const withGuestOut = <Each extends Composition>(
  canvas: Each,
  relayId: string,
  awaits: 'guest' | 'operator',
): Each =>
  withLayersOf(canvas, relayId, (layer) =>
    isShown(layer) || (layer.awaits && awaits === 'operator') ? { ...layer, visible: false, awaits } : layer,
  );

/** Shows a guest where they stood. By themselves, they come back only where nobody has taken them out. */
export const withGuestBack = <Each extends Composition>(
  canvas: Each,
  relayId: string,
  by: 'guest' | 'operator',
): Each =>
  withLayersOf(canvas, relayId, (layer) =>
    layer.awaits && (by === 'operator' || layer.awaits === by) ? { ...layer, visible: true, awaits: undefined } : layer,
  );

/** Shows the guest's first layer, unless one is shown already. */
export const withGuestShown = <Each extends Composition>(canvas: Each, relayId: string): Each => {
  if (isGuestShown(canvas, relayId)) return canvas;
  const first = canvas.remoteSources.find(isOf(relayId));
  return withLayersOf(canvas, relayId, (layer) =>
    layer === first ? { ...layer, visible: true, awaits: undefined, isHiddenByHand: undefined } : layer,
  );
};

/** Brings the layer to the front, because a clip that fills the frame would hide the newcomer. Titles stay readable. */
export const withNewcomer = <Each extends Composition>(canvas: Each, relayId: string): Each => {
  const shown = withGuestShown(canvas, relayId);
  const layer = shown.remoteSources.find((one) => one.relayId === relayId && isShown(one));
  return layer ? { ...shown, layerOrder: orderWithGuests(shown, [layer.id]) } : shown;
};

/** A guest who turns their camera on later than this after being let in is not put on air automatically. */
export const ENTERS_WITHIN_MS = 60_000;

/**
 * Where a guest appears once they are let in, at a given time. Who comes back stands where they stood, and nowhere if the
 * operator had taken them out of the picture or hidden them, or if they were only heard. All others come into the open
 * scene.
 */
export const entryOf = (state: StudioState, relayId: string, at = Date.now()): 'new' | 'back' | 'nowhere' => {
  const layers = layersIn(state).filter(isOf(relayId));
  if (layers.some(({ awaits }) => awaits === 'operator')) return 'nowhere';
  if (layers.some((layer) => layer.awaits || isShown(layer))) return 'back';
  const { letInAt = 0, wasShown = false } = state.metGuests[relayId] ?? {};
  const wasOnlyHeard = !wasShown && letInAt > 0 && letInAt + ENTERS_WITHIN_MS < at;
  return wasOnlyHeard || layers.some(({ isHiddenByHand }) => isHiddenByHand) ? 'nowhere' : 'new';
};

/** Whether the open scene shows a guest as soon as they are let in. A newcomer waits until their camera is on. */
export const isShownOnceLetIn = (state: StudioState, relayId: string): boolean => {
  const entry = entryOf(state, relayId);
  if (entry === 'new')
    return state.relays.some(({ id, contributorVideoMuted }) => id === relayId && !contributorVideoMuted);
  return entry === 'back' && isGuestShown(withGuestBack(state, relayId, 'guest'), relayId);
};

/** Guests who are inside again, while their layers still await them. */
export const returnedGuests = (state: StudioState): RelayRecord[] => {
  const awaited = new Set(
    everyGuestLayer(state).flatMap(({ awaits, relayId }) => (awaits === 'guest' && relayId) || []),
  );
  return state.relays.filter((relay) => awaited.has(relay.id) && isInside(relay, state));
};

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
  const metGuests = Object.fromEntries(Object.entries(state.metGuests).filter(([id]) => !relayIds.includes(id)));
  return changeEveryCanvas({ ...state, absentGuests, metGuests }, clear);
};
