import { type Store, watch, watchFields } from '../../../store';
import { isLayerOn } from '../../composition';
import type { OnAir } from '../../program';
import { type GuestRelay, isAdmitted, isContributor, isSharedScreen, partOf } from '../../remote';
import { isContributing, type StudioState, watchShowStart } from '../../runtime';
import { showOf } from '../guard/whyUnheard';
import { guestBusId } from '../model/routing';
import type { GuestGroupStore } from './guestGroupStore';
import { BACKSTAGE_GROUP_ID } from './guestGroups';
import { busKeyOf } from './guestRelays';

type Given = {
  store: Store<StudioState>;
  groups: Pick<GuestGroupStore, 'getState' | 'subscribe' | 'setSeen' | 'move'>;
  onAir: Pick<Store<Pick<OnAir, 'composition'>>, 'getState' | 'subscribe'>;
  /** Takes a guest out of the picture in every scene. */
  hideGuest: (relayId: string) => void;
  /** This page goes on with the show of another one. */
  hasBegun: boolean;
};

const FIELDS = ['relays', 'system', 'remoteProduction', 'isVero', 'isRecordingLocal', 'contributorSession'] as const;

const busOf = (relay: GuestRelay): string => guestBusId(busKeyOf(relay));

/** Notes who has come into the picture of a show. They are heard from then on, also when the picture changes. */
export const followSeenGuests = ({ store, groups, onAir, hideGuest, hasBegun }: Given) => {
  const note = () => {
    const state = store.getState();
    if (!showOf(state)) return;
    const { remoteSources } = onAir.getState().composition;
    const isSeen = (relay: GuestRelay) =>
      isContributor(relay) &&
      isAdmitted(relay) &&
      !isSharedScreen(relay) &&
      partOf(relay, state) === 'by group' &&
      remoteSources.some((layer) => layer.relayId === relay.id && isLayerOn(layer));
    const { seen } = groups.getState();
    const news = state.relays
      .filter(isSeen)
      .map(busOf)
      .filter((bus) => !seen.includes(bus));
    if (news.length > 0) groups.setSeen([...seen, ...news]);
  };

  // A recording may have begun before, and its "Starting soon" must not carry what guests say among themselves.
  const begin = () => groups.setSeen([]);
  const stops = [
    watch(store, isContributing, (isJoined) => isJoined && begin()),
    watchFields(store, FIELDS, note),
    groups.subscribe(note),
    onAir.subscribe(note),
    watchShowStart(store, { onPress: begin }, hasBegun),
  ];
  note();
  return {
    /** By the operator's hand. Whoever goes backstage during a show also leaves the picture. */
    moveGuest: (bus: string, group: string): void => {
      const relay = store.getState().relays.find((one) => busOf(one) === bus);
      const isSeen = showOf(store.getState()) !== undefined && groups.getState().seen.includes(bus);
      if (relay && isSeen && group === BACKSTAGE_GROUP_ID) hideGuest(relay.id);
      groups.move(bus, group);
    },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
