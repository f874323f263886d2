/*
 * Turns the studio state into the people and screens that could stand on the stage, each with the
 * shape of its picture. The previous `stagePlan` serves as memory: an item found there keeps a
 * steady aspect and may stay while its source is away, but a new one has to be available first.
 * Host, own screens and guests are gathered separately, and `presentOn` joins them with the host
 * and own screens in front. Asking `keepsTile` starts or clears timers, so building the list is
 * more than a read.
 */
import type { Readable } from '../../../store';
import {
  normalizeCrop,
  ownCameraOf,
  type RemoteSource,
  ratioOf,
  type ScreenSource,
  type Size,
  type StageItem,
} from '../../composition';
import {
  type GuestRelay,
  guestInLayer,
  guestLookOf,
  guestNameOf,
  isSharedScreen,
  isSpeaker,
  sharerIdOf,
} from '../../remote';
import type { StudioState } from '../../runtime';
import type { SharedScreen, StagePerson } from './cast';
import { HOST } from './choices';
import type { Returning } from './returning';

type PictureSizes = Readonly<Record<string, { size?: Size } | undefined>>;
/** What the stage needs to know about the sources behind the layers. */
export type Sources = {
  /** The pictures that arrive, by source id. */
  captured: Readable<PictureSizes>;
  keepsTile: Returning['keepsTile'];
};
export type Present = { people: readonly StagePerson[]; screens: readonly SharedScreen[] };

const USUAL_ASPECT = 16 / 9;
/** On a weak network, a picture gets smaller, which changes its shape slightly. */
const SAME_SHAPE = 0.01;

const knownItem = ({ stagePlan }: StudioState, id: string): StageItem | undefined =>
  stagePlan?.items.find((item) => item.id === id);

/**
 * Without a measurement, the known aspect stays, or 16:9 for a new item. With a known aspect of
 * 1.778, a measured 1.785 is ignored because it differs by less than 0.01, while 1.333 replaces
 * it.
 */
const steadyAspect = (known: StageItem | undefined, measured: number | undefined): number => {
  const isNews = measured !== undefined && !(known && Math.abs(known.aspect - measured) < SAME_SHAPE);
  return isNews ? measured : (known?.aspect ?? USUAL_ASPECT);
};

const measure = ({ captured }: Sources, sourceId: string): number | undefined => {
  const { width, height } = captured.getState()[sourceId]?.size ?? {};
  return ratioOf(width, height);
};

const hostOf = (state: StudioState, sources: Sources): StagePerson[] => {
  const camera = ownCameraOf(state);
  if (!camera) return [];
  // The picture's size is stored under the owner of the media, but the plan and `keepsTile` go by
  // the layer's own id.
  const { id, mediaOwnerId = id } = camera;
  const known = knownItem(state, id);
  const isThere = camera.enabled !== false;
  // Only a camera already in the plan asks `keepsTile`, which waits for its return. A new camera
  // that is off is left out at once, and no timer starts.
  if (known ? !sources.keepsTile(id, isThere) : !isThere) return [];
  const aspect = steadyAspect(known, measure(sources, mediaOwnerId));
  // `aspect` describes the picture itself. `shape` stays 16:9 whatever the camera delivers,
  // because the host's picture is cropped to its tile.
  const items: StageItem[] = [{ id, kind: 'host', aspect, shape: USUAL_ASPECT }];
  return [{ id: HOST, name: '', isHost: true, isCameraOn: true, isAttendee: false, items }];
};

const ownScreen = (state: StudioState, sources: Sources, share: ScreenSource): SharedScreen[] => {
  const { id, mediaOwnerId = id, visible, unresolved = false } = share;
  const known = knownItem(state, id);
  // A hidden screen is dropped before `keepsTile` is asked, so hiding one never starts a wait.
  if (!visible || (known ? !sources.keepsTile(id, !unresolved) : unresolved)) return [];
  // The layer's own box gives the aspect only for a new screen that has no measured size. A known
  // screen keeps its planned aspect instead.
  const aspect = steadyAspect(known, measure(sources, mediaOwnerId) ?? (known ? undefined : ratioOf(share.w, share.h)));
  const { w, h } = normalizeCrop(share.crop);
  // The crop changes the shape but not the aspect: a 16:9 screen with a crop of w 0.5 and h 1 gets
  // the shape 8:9.
  return [{ id, kind: 'screen', aspect, shape: (aspect * w) / h }];
};

type SeenGuest = { layer: RemoteSource; relay: GuestRelay | undefined };

/**
 * Until the first list of guests has been read, everybody keeps their tile. After that, a guest without a relay has
 * left.
 */
const seenGuests = (state: StudioState): SeenGuest[] => {
  const { remoteSources, isGuestListRead } = state;
  return remoteSources
    .filter(({ visible }) => visible)
    .map((layer) => ({ layer, relay: guestInLayer(state, layer) }))
    .filter(({ layer, relay }) => relay || (!isGuestListRead && knownItem(state, layer.id)));
};

const guestItem = (state: StudioState, { layer, relay }: SeenGuest): StageItem => {
  const known = knownItem(state, layer.id);
  const aspect = steadyAspect(known, ratioOf(layer.videoWidth, layer.videoHeight));
  // Without a relay, the plan tells whether this was a screen, so a shared screen does not turn
  // into a person before the guest list is read.
  const isScreen = relay ? isSharedScreen(relay) : known?.kind === 'guest-screen';
  return { id: layer.id, kind: isScreen ? 'guest-screen' : 'guest', aspect, shape: aspect };
};

const guestsOf = (state: StudioState): Present => {
  // Keyed by `relayId`, so that further layers of a guest add items to one person. The guest keeps
  // the position of their first layer, while name and camera state come from the last.
  const people = new Map<string, StagePerson>();
  const screens: SharedScreen[] = [];
  for (const guest of seenGuests(state)) {
    const { layer, relay } = guest;
    const { relayId = '', name } = layer;
    const isCameraOff = relay !== undefined && guestLookOf(relay, { nameOnly: true, showNames: true }).isCameraOff;
    // Wait for their first picture: an empty tile helps nobody.
    if (!isCameraOff && !relay?.videoWidth && !knownItem(state, layer.id)) continue;
    const item = guestItem(state, guest);
    if (item.kind === 'guest-screen') screens.push({ ...item, ownerId: sharerIdOf(relayId) });
    else
      people.set(relayId, {
        id: relayId,
        name: ((relay && guestNameOf(relay)) || name).trim(),
        isHost: false,
        isCameraOn: !isCameraOff,
        isAttendee: relay !== undefined && !isSpeaker(relay),
        // A guest may have several layers.
        items: [...(people.get(relayId)?.items ?? []), item],
      });
  }
  return { people: [...people.values()], screens };
};

/** Lists the people and screens that could be seen, without those that the operator has hidden. */
export const presentOn = (state: StudioState, sources: Sources): Present => {
  const guests = guestsOf(state);
  return {
    people: [...hostOf(state, sources), ...guests.people],
    screens: [...state.screenShares.flatMap((share) => ownScreen(state, sources, share)), ...guests.screens],
  };
};
