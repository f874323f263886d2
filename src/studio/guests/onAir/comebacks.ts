import { contributionIdOf, isGuestGone, mayHaveSameLink, partOf, remoteLayerId, shareRelayId } from '../../remote';
import type { StudioState } from '../../runtime';
import { type CanvasChange, changeEveryCanvas } from '../../scenes';
import { guestChannelId, restingChannelsOf } from '../../sound';
import { everyGuestLayer, isGuestShown, withGuestOut } from './guestLayers';

/** By then, the service has noticed that the connection of somebody who has joined again is gone. */
const NOTICED_WITHIN_MS = 60_000;
/** Guests report at least this often. A connection that did so after another one had come belongs to another device. */
const REPORTS_WITHIN_MS = 5000;

/** The ids of one person's relays: the one that they had, and the one with which they are back. */
export type Comeback = {
  before: string;
  now: string;
  /** The operator has taken them out of the picture since they are back. */
  isTakenOut: boolean;
};

/**
 * Finds somebody who is back with a new contribution. One account may join with several devices, so whoever is still
 * connected keeps everything, and so does a device that loses its line while another one is there, or that has come by
 * another link.
 */
export const findComeback = (state: StudioState): Comeback | undefined => {
  const { relays, metGuests, absentGuests } = state;
  const here = relays.filter((relay) => relay.contributionId && !isGuestGone(relay));
  const isHere = (relayId: string) => here.some(({ id }) => id === relayId);
  const since = Date.now() - NOTICED_WITHIN_MS;
  for (const relay of here) {
    const { id: now, contributorUserId: userId, productionId } = relay;
    const { cameAt = Date.now() } = metGuests[now] ?? {};
    if (!userId || cameAt <= since || partOf(relay, state) !== 'by group') continue;
    const isOtherDevice = (relayId: string) =>
      (absentGuests.find(({ id }) => id === relayId)?.lastSeenAt ?? 0) > cameAt + REPORTS_WITHIN_MS;
    const before = Object.entries(metGuests).findLast(
      ([id, met]) =>
        met.userId === userId &&
        met.productionId === productionId &&
        mayHaveSameLink(met, relay) &&
        !isHere(id) &&
        !isOtherDevice(id),
    );
    if (!before) continue;
    const isTakenOut = everyGuestLayer(state).some(({ relayId, awaits }) => relayId === now && awaits === 'operator');
    return { before: before[0], now, isTakenOut };
  }
  return undefined;
};

/** Their layers, and those of the screen that they shared, go to the relay with which they are back. */
export const withLayersBack =
  ({ before, now, isTakenOut }: Comeback): CanvasChange =>
  (canvas) => {
    const relayIds = new Map([
      [before, now],
      [shareRelayId(before), shareRelayId(now)],
    ]);
    const layerIds = new Map([...relayIds].map((ids) => ids.map(remoteLayerId) as [string, string]));
    const idNow = (id: string) => layerIds.get(id) ?? id;
    const theirs = canvas.remoteSources.filter(({ relayId = '' }) => relayIds.has(relayId));
    if (theirs.length === 0) return canvas;
    // The operator may have hidden the old picture, which stood still beside the new one.
    const isOldHidden = isGuestShown(canvas, now) && !isGuestShown(canvas, before);
    const replaced = new Set(theirs.map(({ relayId = '' }) => (isOldHidden ? relayId : relayIds.get(relayId))));
    const others = canvas.remoteSources.filter(({ relayId }) => !replaced.has(relayId));
    const kept = new Set(others.map(({ id }) => id));
    const changed = {
      ...canvas,
      remoteSources: others.map((layer) => {
        const relayId = relayIds.get(layer.relayId ?? '');
        return relayId ? { ...layer, id: idNow(layer.id), mediaOwnerId: remoteLayerId(relayId), relayId } : layer;
      }),
      layerOrder: canvas.layerOrder
        .filter((id) => kept.has(id) || !canvas.remoteSources.some((layer) => layer.id === id))
        .map(idNow),
    };
    return isTakenOut ? withGuestOut(changed, now, 'operator') : changed;
  };

/** They keep their place, their volume, and what is noted about them. */
export const withComeback = (state: StudioState, comeback: Comeback): StudioState => {
  const { before, now } = comeback;
  const { [before]: met, ...others } = state.metGuests;
  const [channelBefore, channel] = [before, now].map((id) => guestChannelId(contributionIdOf(id))) as [string, string];
  const { [channelBefore]: settings = state.restingChannels[channelBefore] } = restingChannelsOf(state.channels);
  const present = state.channels[channel];
  // If the service has missed them late, either channel may have been muted or unmuted since they came.
  const own = present ?? state.restingChannels[channel];
  const kept = own && now in state.metGuests && { muted: own.muted };
  return {
    ...changeEveryCanvas(state, withLayersBack(comeback)),
    absentGuests: state.absentGuests.filter(({ id }) => id !== before),
    metGuests: met ? { ...others, [now]: { ...met, at: Date.now() } } : others,
    ...(settings && { restingChannels: { ...state.restingChannels, [channel]: { ...settings, ...kept } } }),
    ...(settings && present && { channels: { ...state.channels, [channel]: { ...present, ...settings, ...kept } } }),
  };
};
