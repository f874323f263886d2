/*
 * Decides which attendees keep a sound connection and writes it to their relays as hasMicSlot.
 * followMicSlots runs nextMicSlots on each change of the relays and on a timer, and keeps the map
 * of closing times between the runs.
 */
import { type Store, watch } from '../../../store';
import { isAdmitted, isAttendee, isGuestGone, type RelayRecord, withFields } from '../../remote';
import type { StudioState } from '../../runtime';
import { reconcileGuestAudioChannels } from '../../sound';

const MOST_SLOTS = 8;
const KEPT_MS = 60_000;
const LOOK_EVERY_MS = 15_000;

const mayHold = (relay: RelayRecord): boolean =>
  isAttendee(relay) && Boolean(relay.contributionId) && isAdmitted(relay) && !isGuestGone(relay);

/**
 * Chooses the attendees whose sound is still received after they have closed their microphone. Most speak again soon,
 * and a new connection would lose their first words. The caller keeps `closedSince` between calls.
 */
export const nextMicSlots = (relays: readonly RelayRecord[], closedSince: Map<string, number>, now: number) => {
  const holders = relays.filter((relay) => mayHold(relay) && (relay.webinarMicOpen || relay.hasMicSlot));
  // Reopening the microphone or leaving clears the time, so the next closing starts a full minute
  // again.
  for (const id of closedSince.keys())
    if (!holders.some((relay) => relay.id === id && !relay.webinarMicOpen)) closedSince.delete(id);
  for (const { id, webinarMicOpen } of holders) if (!webinarMicOpen && !closedSince.has(id)) closedSince.set(id, now);

  // Open microphones have no closing time. Infinity makes their age negative, so they never
  // expire.
  const since = (id: string) => closedSince.get(id) ?? Number.POSITIVE_INFINITY;
  const kept = holders.filter(({ id }) => !(now - since(id) >= KEPT_MS));
  const closed = kept.filter(({ webinarMicOpen }) => !webinarMicOpen).sort((a, b) => since(a.id) - since(b.id));
  // Only closed microphones give way, longest closed first. With 6 open and 4 closed, 10 - 8 = 2
  // closed ones go; 9 open ones all stay.
  const tooMany = closed.slice(0, Math.max(0, kept.length - MOST_SLOTS));
  return new Set(kept.filter((relay) => !tooMany.includes(relay)).map(({ id }) => id));
};

export const followMicSlots = (store: Store<StudioState>): (() => void) => {
  const closedSince = new Map<string, number>();
  const look = () => {
    const { relays } = store.getState();
    const slots = nextMicSlots(relays, closedSince, performance.now());
    // The update below changes the relays and so leads back here. Stopping when nothing differs
    // ends that circle.
    if (relays.every(({ id, hasMicSlot = false }) => hasMicSlot === slots.has(id))) return;
    store.update((state) => {
      const next = state.relays.map((relay) =>
        (relay.hasMicSlot ?? false) === slots.has(relay.id)
          ? relay
          : withFields(relay, { hasMicSlot: slots.has(relay.id) }),
      );
      return { ...state, relays: next, ...reconcileGuestAudioChannels(next, state) };
    });
  };
  const stop = watch(store, ({ relays }) => relays, look);
  // Time passes without a change of the relays, so a slot ends up to 15 seconds after its minute.
  const timer = setInterval(look, LOOK_EVERY_MS);
  look();
  return () => {
    stop();
    clearInterval(timer);
  };
};
