import { type Store, watch, watchFields } from '../../../store';
import { type Composition, createAliasSource, designFrameFor } from '../../composition';
import type { Program } from '../../program';
import {
  isAdmitted,
  isGuestGone,
  isSharedScreen,
  type RelayRecord,
  RTMP_INPUT_ID,
  shareRelayId,
  sharerIdOf,
} from '../../remote';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import { type Canvas, changeEveryCanvas, withLayerInFront, withoutLayer } from '../../scenes';
import type { GuestList } from '../guestList';
import { openProductionId } from '../state';
import {
  comesWithSharer,
  enterGuestInScene,
  enterGuestOn,
  hasLeftStage,
  hideGuestInScenes,
  scenesShowing,
  showGuestInScene,
  showGuestOn,
  withGuestNamed,
  withGuestsListed,
  withGuestsMet,
  withoutGuests,
  withoutHidden,
} from './guestLayers';

/** How long a guest who has lost their connection keeps their place, on the canvas and on air. */
const PLACE_KEPT_MS = 60_000;
/** The pause after the list could not be read. */
const TRIED_AGAIN_AFTER_MS = 5000;

type Given = {
  store: Store<StudioState>;
  list: Pick<GuestList, 'find' | 'refresh'>;
  program: Pick<Program, 'onAir' | 'takeOffAir'>;
  /** Guests join and leave the canvas by themselves. This keeps undo from reverting it. */
  changeHistory: Canvas['changeHistory'];
  addLog: (line: string) => void;
};

/** Manages the layers of guests on every canvas. */
export const createPlaces = ({ store, list, program, changeHistory, addLog }: Given) => {
  const awaySince = new Map<string, number>();
  /** Guests of Studio's own show whose place on air has been given up. */
  const left = new Set<string>();
  let atTheDoor: readonly string[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const layersOnAir = () => {
    const { composition, outgoing } = program.onAir.getState();
    return [composition, ...outgoing].flatMap(({ remoteSources }) => remoteSources);
  };
  const takeOffAir = (relayIds: readonly string[]) => {
    for (const { id, relayId = '' } of layersOnAir()) if (relayIds.includes(relayId)) program.takeOffAir(id);
  };
  /**
   * Takes a guest out of every scene and off Vero. Undo does not bring them back, `bringBack` does. On the canvas first:
   * on one screen, viewers see the canvas itself.
   */
  const hide = (relayId: string, isByHand = true) => {
    changeHistory((canvas) => showGuestOn(canvas, relayId, false));
    store.update((state) => hideGuestInScenes(state, relayId, isByHand));
    takeOffAir([relayId]);
  };
  /**
   * Shows a guest again in the scenes from which `hide` took them, and in the given one. `isUnseen`: not on the open
   * canvas, because viewers see it.
   */
  const bringBack = (relayId: string, sceneId?: string, isUnseen = false) => {
    const { hiddenGuests, activeScene } = store.getState();
    const scenes = new Set([...(hiddenGuests[relayId]?.scenes ?? []), ...(sceneId ? [sceneId] : [])]);
    if (isUnseen) scenes.delete(activeScene);
    if (scenes.has(activeScene)) changeHistory((canvas) => showGuestOn(canvas, relayId, true));
    store.update((state) =>
      [...scenes].reduce((now, id) => showGuestInScene(now, id, relayId, true), withoutHidden(state, [relayId])),
    );
  };
  /** Who comes back later stands where they stood. */
  const enter = (relayId: string, sceneId: string, isUnseen = false) => {
    const { hiddenGuests, activeScene } = store.getState();
    const place = hiddenGuests[relayId];
    if (place?.isByHand) return;
    if (place && place.scenes.length > 0) return bringBack(relayId, undefined, isUnseen);
    if (isUnseen) return;
    if (sceneId === activeScene) changeHistory((canvas) => enterGuestOn(canvas, relayId));
    store.update((state) => enterGuestInScene(withoutHidden(state, [relayId]), sceneId, relayId));
  };
  /** The screens that these guests have shared go with them. */
  const drop = (relayIds: readonly string[]) => {
    const gone = relayIds.flatMap((id) => [id, shareRelayId(id)]);
    for (const id of gone) for (const notes of [awaySince, left]) notes.delete(id);
    store.update((state) => withoutGuests(state, gone));
    takeOffAir(gone);
  };

  /** They keep their layers, out of sight, in case they come back. */
  const giveUpPlace = (relayId: string) => {
    awaySince.delete(relayId);
    left.add(relayId);
    hide(relayId, false);
    store.update((state) => ({ ...state, absentGuests: state.absentGuests.filter(({ id }) => id !== relayId) }));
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
    const gone = [...awaySince].filter(([id, since]) => isRead && since <= due && !list.find(id)).map(([id]) => id);
    const { metGuests } = store.getState();
    const mayComeBack = (id: string) => sharerIdOf(id) in metGuests;
    for (const id of gone.filter(mayComeBack)) giveUpPlace(id);
    const strangers = gone.filter((id) => !mayComeBack(id));
    if (strangers.length > 0) drop(strangers);
    waitForAway();
  };
  const waitForAway = () => {
    if (awaySince.size === 0 || timer) return;
    const restMs = Math.min(...awaySince.values()) + PLACE_KEPT_MS - performance.now();
    timer = setTimeout(giveUp, Math.max(TRIED_AGAIN_AFTER_MS, Math.ceil(restMs)));
  };

  /**
   * A guest shares their screen again. Nobody has to let it in, but in the scene that viewers see, it waits until they
   * see the guest, too: a screen that is shared for the first time comes no earlier.
   */
  const returnShared = (relay: RelayRecord) => {
    const state = store.getState();
    const { hiddenGuests, activeScene } = state;
    const { id } = relay;
    const sharer = list.find(sharerIdOf(id));
    const place = hiddenGuests[id];
    if (!isSharedScreen(relay) || !sharer || !isAdmitted(sharer) || !place || place.isByHand) return;
    const waits = place.scenes.includes(activeScene) && isCanvasOnVero(state) && !comesWithSharer(relay, state);
    if (!waits) return bringBack(id);
    const waiting = { ...state, hiddenGuests: { ...hiddenGuests, [id]: { ...place, scenes: [activeScene] } } };
    const others = place.scenes.filter((sceneId) => sceneId !== activeScene);
    store.update(() => others.reduce((now, sceneId) => showGuestInScene(now, sceneId, id, true), waiting));
  };

  const followName = (relay: RelayRecord) => {
    const change = <Each extends Composition>(canvas: Each): Each => withGuestNamed(canvas, relay);
    if (changeEveryCanvas(store.getState(), change) === store.getState()) return;
    changeHistory(change);
    store.update((state) => changeEveryCanvas(state, change));
  };

  const follow = () => {
    store.update((state) => withGuestsMet(withGuestsListed(state)));
    const { relays, absentGuests, remoteSources } = store.getState();
    for (const relay of relays) {
      const { id, admissionStatus } = relay;
      left.delete(id);
      if (admissionStatus === 'pending') followName(relay);
      // They were away for so long that they have to ask again, and their tile is still there.
      if (admissionStatus === 'pending' && scenesShowing(store.getState(), id).length > 0) hide(id, false);
      returnShared(relay);
    }
    const shown = [...remoteSources, ...layersOnAir()].flatMap(({ relayId }) => relayId ?? []);
    const placed = new Set([...shown, ...absentGuests.map(({ id }) => id)]);
    // An encoder keeps its place until the operator removes it.
    placed.delete(RTMP_INPUT_ID);
    for (const id of awaySince.keys()) if (!placed.has(id) || list.find(id)) awaySince.delete(id);
    for (const id of placed)
      if (!list.find(id) && !awaySince.has(id) && !left.has(id)) awaySince.set(id, performance.now());
    takeOffAir(relays.filter((relay) => hasLeftStage(relay, store.getState())).map(({ id }) => id));
    const hasLeft = (relay: RelayRecord) => isGuestGone(relay) && !relay.departed;
    const sentAway = relays.filter((relay) => hasLeft(relay) && placed.has(relay.id)).map(({ id }) => id);
    const isHere = (id: string) => [...relays, ...absentGuests].some((relay) => relay.id === id);
    // Somebody who leaves before being admitted has no place to keep, unless they were inside before.
    const turnedBack = atTheDoor.filter((id) => !isHere(id) && !(id in store.getState().hiddenGuests));
    atTheDoor = relays.filter(({ admissionStatus }) => admissionStatus === 'pending').map(({ id }) => id);
    const gone = [...sentAway, ...turnedBack];
    if (gone.length > 0) drop(gone);
    waitForAway();
  };
  /** Their show has ended without this page, as when Studio was closed on air. */
  const dropEarlier = (productionId: string) => {
    const earlier = Object.entries(store.getState().metGuests).filter(([, met]) => met.productionId !== productionId);
    if (productionId && earlier.length > 0) drop(earlier.map(([id]) => id));
  };
  const stops = [
    watchFields(store, ['relays', 'remoteSources', 'activeScene', 'system'], follow),
    watch(store, openProductionId, dropEarlier),
  ];
  follow();

  return {
    drop,
    /** When the production has ended, nobody comes back, not even those who left a moment ago. */
    dropAll: () => drop(Object.keys(store.getState().metGuests)),
    hide,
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
