import { type Store, watchFields } from '../../../store';
import type { Feeds } from '../../feeds';
import { isContributor, isSharedScreen, type RelayRecord, remoteLayerId, withFields } from '../../remote';
import type { StudioState } from '../../runtime';
import { isReceived } from './previews';

/** A weak network usually recovers within this time. Until then, a guest keeps their tile with the last picture. */
const LOST_AFTER_MS = 10_000;

/** Includes guests who never send a picture, because their connection fails or they only have a microphone. */
const isWithoutPicture = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  !isSharedScreen(relay) &&
  !relay.videoFlowing &&
  (relay.videoFlowing === false || isReceived(relay));

/** Marks guests who have sent no picture for a while, so that they look as if their camera were off. */
export const noteLostPictures = (store: Store<StudioState>, feeds: Pick<Feeds, 'heldFrame'>): (() => void) => {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();

  const mark = (relayId: string, isPictureLost: boolean) => {
    const marked = (relay: RelayRecord) => (relay.id === relayId ? withFields(relay, { isPictureLost }) : relay);
    store.update((state) => ({
      ...state,
      relays: state.relays.map(marked),
      absentGuests: state.absentGuests.map((guest) =>
        guest.id === relayId ? withFields(guest, { isPictureLost, videoFlowing: false }) : guest,
      ),
    }));
  };
  /** Checks the frames themselves, because a connection reports its first picture with a delay. */
  const giveUp = (relayId: string) => {
    const { arrivedAtMs = Number.NEGATIVE_INFINITY } = feeds.heldFrame(remoteLayerId(relayId)) ?? {};
    const restMs = arrivedAtMs + LOST_AFTER_MS - performance.now();
    if (restMs > 0) timers.set(relayId, setTimeout(giveUp, restMs, relayId));
    else mark(relayId, true);
  };
  const follow = () => {
    const { relays, absentGuests } = store.getState();
    const silent = [...absentGuests, ...relays.filter(isWithoutPicture)].map(({ id }) => id);
    for (const [id, timer] of timers) {
      if (silent.includes(id)) continue;
      clearTimeout(timer);
      timers.delete(id);
    }
    for (const id of silent) if (!timers.has(id)) timers.set(id, setTimeout(giveUp, LOST_AFTER_MS, id));
    for (const { id, videoFlowing, isPictureLost } of relays) if (videoFlowing && isPictureLost) mark(id, false);
  };
  const stop = watchFields(store, ['relays', 'absentGuests'], follow);
  follow();
  return () => {
    stop();
    for (const timer of timers.values()) clearTimeout(timer);
  };
};
