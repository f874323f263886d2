import { type Store, watch, watchFields } from '../../../store';
import { createAliasSource, designFrameFor, type RemoteSource } from '../../composition';
import type { Program } from '../../program';
import {
  contributionIdOf,
  isAdmitted,
  isGuestGone,
  type RelayRecord,
  RTMP_INPUT_ID,
  shareRelayId,
  sharerIdOf,
} from '../../remote';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import {
  type Canvas,
  type CanvasChange,
  changeEveryCanvas,
  createAutomaticChanges,
  withLayerInFront,
  withoutLayer,
  withSceneChanged,
} from '../../scenes';
import { guestBusId, type Sound } from '../../sound';
import type { GuestList } from '../guestList';
import { openProductionId } from '../state';
import { type Comeback, findComeback, withComeback, withLayersBack } from './comebacks';
import {
  comesWithSharer,
  everyGuestLayer,
  hasLeftStage,
  isInScenes,
  isShown,
  returnedGuests,
  withGuestBack,
  withGuestNamed,
  withGuestOut,
  withGuestShown,
  withGuestsListed,
  withGuestsMet,
  withLayerFor,
  withNewcomer,
  withoutGuests,
} from './guestLayers';

/** How long a guest who has lost their connection keeps their place, on the canvas and on air. */
const PLACE_KEPT_MS = 60_000;
/** The pause after the list could not be read. */
const TRIED_AGAIN_AFTER_MS = 5000;
/** What decides who has a place, and where they are shown. */
const FOLLOWED = [
  'relays',
  'remoteSources',
  'scenes',
  'activeScene',
  'system',
  'studioScreenMode',
  'veroSync',
] as const;

type Given = {
  store: Store<StudioState>;
  list: Pick<GuestList, 'find' | 'refresh' | 'rename'>;
  groups: Pick<Sound['guestGroups'], 'handOn'>;
  program: Pick<Program, 'onAir' | 'takeOffAir'>;
  /** Guests join and leave the canvas by themselves. This keeps undo from reverting it. */
  changeHistory: Canvas['changeHistory'];
  addLog: (line: string) => void;
};

/** Manages the layers of guests on every canvas. */
export const createPlaces = ({ store, list, groups, program, changeHistory, addLog }: Given) => {
  const awaySince = new Map<string, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const layersOnAir = () => {
    const { composition, outgoing } = program.onAir.getState();
    return [composition, ...outgoing].flatMap(({ remoteSources }) => remoteSources);
  };
  const takeOffAir = (relayIds: readonly string[]) => {
    for (const { id, relayId = '' } of layersOnAir()) if (relayIds.includes(relayId)) program.takeOffAir(id);
  };
  /** What the operator decides on the stage of a webinar does not change the scenes of Studio's own show. */
  const { everywhere, inProduction, inScene } = createAutomaticChanges({ store, changeHistory });
  /** Changes one scene, or the open one if that has been deleted in the meantime. */
  const changeScene = (wanted: string, change: CanvasChange) => {
    const { scenes, activeScene } = store.getState();
    inScene(scenes.some(({ id }) => id === wanted) ? wanted : activeScene, change);
  };

  /** On the canvas first: on one screen, viewers see the canvas itself. */
  const takeOut = (relayId: string, awaits: 'guest' | 'operator', change = everywhere) => {
    change((canvas) => withGuestOut(canvas, relayId, awaits));
    takeOffAir([relayId]);
  };
  /** Shows a guest where they stood in the production on the canvas, and in the given scene. */
  const bringBack = (relayId: string, sceneId?: string) => {
    inProduction((canvas) => withGuestBack(canvas, relayId, 'operator'));
    if (sceneId !== undefined) changeScene(sceneId, (canvas) => withGuestShown(canvas, relayId));
  };
  /** Shows a newcomer in one scene. */
  const enter = (relayId: string, sceneId: string) => {
    const relay = list.find(relayId);
    if (relay)
      store.update((state) => withSceneChanged(state, sceneId, (canvas) => withLayerFor(canvas, relay, state)));
    changeScene(sceneId, (canvas) => withNewcomer(canvas, relayId));
  };
  /** The screens that these guests have shared go with them. */
  const drop = (relayIds: readonly string[]) => {
    const gone = relayIds.flatMap((id) => [id, shareRelayId(id)]);
    for (const id of gone) awaySince.delete(id);
    store.update((state) => withoutGuests(state, gone));
    takeOffAir(gone);
  };
  const dropMet = (isOver: (productionId: string) => boolean) => {
    const over = Object.entries(store.getState().metGuests).filter(([, { productionId }]) => isOver(productionId));
    if (over.length > 0) drop(over.map(([id]) => id));
  };

  const mayComeBack = (relayId: string) => sharerIdOf(relayId) in store.getState().metGuests;
  /** Guests of Studio's own show keep their layers, out of sight, in case they come back. */
  const giveUpPlaces = (relayIds: readonly string[]) => {
    for (const id of relayIds.filter(mayComeBack)) {
      awaySince.delete(id);
      takeOut(id, 'guest');
      store.update((state) => ({ ...state, absentGuests: state.absentGuests.filter((guest) => guest.id !== id) }));
    }
    const strangers = relayIds.filter((id) => !mayComeBack(id));
    if (strangers.length > 0) drop(strangers);
  };

  /**
   * Gives up the places of guests who have been away too long. While the service cannot be reached, everybody keeps
   * theirs.
   */
  const giveUp = async () => {
    timer = undefined;
    const isRead = await list.refresh().then(
      // Without a production, `refresh` succeeds without having read anything.
      () => store.getState().isGuestListRead,
      () => false,
    );
    const due = performance.now() - PLACE_KEPT_MS;
    giveUpPlaces([...awaySince].filter(([id, since]) => isRead && since <= due && !list.find(id)).map(([id]) => id));
    waitForAway();
  };
  const waitForAway = () => {
    if (awaySince.size === 0 || timer) return;
    const restMs = Math.min(...awaySince.values()) + PLACE_KEPT_MS - performance.now();
    timer = setTimeout(giveUp, Math.max(TRIED_AGAIN_AFTER_MS, Math.ceil(restMs)));
  };

  /**
   * Who is back stands where they stood. The canvas that viewers see waits for a press, but for a screen whose guest is
   * seen there.
   */
  const showReturned = (relay: RelayRecord) => {
    const isShownHere = !isCanvasOnVero(store.getState()) || comesWithSharer(relay, store.getState());
    const change: CanvasChange = (canvas) => withGuestBack(canvas, relay.id, 'guest');
    if (isShownHere) return everywhere(change);
    store.update((state) => ({ ...changeEveryCanvas(state, change), remoteSources: state.remoteSources }));
  };

  const followName = (relay: RelayRecord) => {
    const change: CanvasChange = (canvas) => withGuestNamed(canvas, relay);
    if (changeEveryCanvas(store.getState(), change) !== store.getState()) everywhere(change);
  };

  /** Otherwise, they would be on air twice: beside the new picture, the old one stands still for a minute. */
  const welcomeBack = (comeback: Comeback) => {
    const { before, now } = comeback;
    const name = store.getState().guestNames[before];
    groups.handOn(guestBusId(contributionIdOf(before)), guestBusId(contributionIdOf(now)));
    changeHistory(withLayersBack(comeback), { isEverywhere: true });
    store.update((state) => withComeback(state, comeback));
    if (name) list.rename(now, name);
    takeOffAir([before, shareRelayId(before)]);
  };

  const follow = () => {
    for (let back = findComeback(store.getState()); back; back = findComeback(store.getState())) welcomeBack(back);
    store.update((state) => withGuestsMet(withGuestsListed(state)));
    for (const relay of store.getState().relays.filter((one) => !isAdmitted(one))) {
      followName(relay);
      // They have to ask again, and are still shown.
      if (isInScenes(store.getState(), relay.id)) takeOut(relay.id, 'guest');
    }
    for (const relay of returnedGuests(store.getState())) showReturned(relay);
    const { relays, absentGuests } = store.getState();
    const layers = [...everyGuestLayer(store.getState()), ...layersOnAir()];
    const idsOf = (some: readonly RemoteSource[]) => some.flatMap(({ relayId }) => relayId ?? []);
    /** Who has a place to give up. Those who may come back keep their hidden layers. */
    const placed = new Set([
      ...idsOf(layers.filter((layer) => isShown(layer) || !mayComeBack(layer.relayId ?? ''))),
      ...absentGuests.map(({ id }) => id),
    ]);
    // An encoder keeps its place until the operator removes it.
    placed.delete(RTMP_INPUT_ID);
    for (const id of awaySince.keys()) if (!placed.has(id) || list.find(id)) awaySince.delete(id);
    for (const id of placed) if (!list.find(id) && !awaySince.has(id)) awaySince.set(id, performance.now());
    takeOffAir(relays.filter((relay) => hasLeftStage(relay, store.getState())).map(({ id }) => id));
    const known = new Set(idsOf(layers));
    /** Whoever is declined at the door may ask again, and then stands where they stood. */
    const keepsPlace = ({ id, admissionStatus, departed }: RelayRecord) =>
      departed || (admissionStatus === 'declined' && mayComeBack(id));
    const sentAway = relays.filter((relay) => isGuestGone(relay) && !keepsPlace(relay) && known.has(relay.id));
    if (sentAway.length > 0) drop(sentAway.map(({ id }) => id));
    waitForAway();
  };
  /**
   * Their show has ended without this page, as when Studio was closed on air. During a scheduled webinar, which is a
   * production of its own, the usual one stays open.
   */
  const dropEarlier = (openId: string) => {
    const isScheduled = Boolean(store.getState().remoteProduction?.webinar?.scheduledFor);
    if (openId && !isScheduled) dropMet((productionId) => productionId !== openId);
  };
  const stops = [watchFields(store, FOLLOWED, follow), watch(store, openProductionId, dropEarlier)];
  follow();

  return {
    drop,
    giveUpPlaces,
    /** When the production has ended, nobody comes back, not even those who left a moment ago. */
    dropGuestsOf: (endedId: string) => dropMet((productionId) => productionId === endedId),
    /**
     * Takes a guest off Vero and out of every scene of the production on the canvas. Neither a scene nor undo brings them
     * back: `bringBack` does.
     */
    hide: (relayId: string) => takeOut(relayId, 'operator', inProduction),
    /** For somebody who is being removed: also out of the production that is set aside. */
    hideEverywhere: (relayId: string) => takeOut(relayId, 'operator'),
    bringBack,
    enter,
    actions: {
      /** Adds another layer with the same guest. */
      duplicateRemoteSource: (layerId: string): void => {
        const { remoteSources, orientation } = store.getState();
        const source = remoteSources.find(({ id }) => id === layerId);
        if (!source) throw new Error('The remote source no longer exists.');
        const relay = list.find(source.relayId ?? '');
        if (!relay) throw new Error('The relay backing this source no longer exists.');
        if (relay.subscribeStatus !== 'connected' && !source.visible)
          throw new Error('Show and reconnect this remote source before duplicating it.');
        const alias = createAliasSource({
          existing: remoteSources,
          kind: 'remote',
          source,
          preserveTransform: true,
          frame: designFrameFor(orientation),
        });
        store.update((state) =>
          withLayerInFront({ ...state, remoteSources: [...state.remoteSources, alias] }, alias.id),
        );
        addLog(`[remote] duplicated visual layer ${layerId} as ${alias.id}; relayOwner=${relay.id}`);
      },
      /** Removes one of several layers of a guest. The last one is removed together with the guest. */
      removeRemoteSource: (layerId: string): void => {
        const { remoteSources } = store.getState();
        const source = remoteSources.find(({ id }) => id === layerId);
        if (!source) return;
        const others = remoteSources.filter(({ id, relayId }) => relayId === source.relayId && id !== layerId);
        if (others.length === 0)
          throw new Error('Delete the final relay source using its server-backed removal action.');
        store.update((state) => withoutLayer(state, 'remoteSources', layerId));
        addLog(
          `[remote] removed visual alias ${source.name}; relay subscription retained for ${others.length} sibling(s).`,
        );
      },
    },
    dispose: () => {
      for (const stop of stops) stop();
      clearTimeout(timer);
    },
  };
};
export type Places = ReturnType<typeof createPlaces>;
