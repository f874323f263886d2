import { sharerIdOf } from '../../remote';
import { isDesktopSound } from '../channels';

export const MASTER_BUS = 'master';
const GUEST_BUS = 'guest:';

export type RoutedChannel = {
  id: string;
  type: string;
  /** For a guest, the key of their bus. */
  sourceId?: string;
  /** `source`: the sound of one window, which holds nothing else that the computer plays. */
  audioScope?: 'source' | 'system';
  sends?: readonly string[];
};

type AudioRoutingPlan = {
  /** The buses that each channel feeds. */
  sends: Record<string, string[]>;
  /** The channels of each bus, including buses without any channel. */
  members: Record<string, string[]>;
  silent: string[];
};

export const guestBusId = (guestId: string): string => `${GUEST_BUS}${guestId}`;
export const isGuestBus = (bus: string): boolean => bus.startsWith(GUEST_BUS) && bus.length > GUEST_BUS.length;
export const guestIdOfBus = (bus: string): string | null => (isGuestBus(bus) ? bus.slice(GUEST_BUS.length) : null);
export const excludedBus = (bus: string): string => `!${bus}`;

export const ownBusOf = ({ id, type, sourceId }: RoutedChannel): string | null => {
  if (type !== 'guest') return null;
  // The sound of a guest's shared screen is like their voice: everybody but them hears it.
  if (isGuestBus(id)) return sharerIdOf(id);
  return sourceId ? guestBusId(sourceId) : null;
};

export const listMixerBuses = (channels: readonly RoutedChannel[], extraBuses: readonly string[] = []): string[] => {
  const buses = [MASTER_BUS, ...channels.map(ownBusOf), ...extraBuses.map((bus) => bus.trim())];
  return [...new Set(buses.filter((bus): bus is string => Boolean(bus)))];
};

/**
 * Turns a send list with exclusions into the buses that a channel feeds. A guest hears the channel unless they are
 * excluded; the broadcast hears it only if it is listed.
 */
const stripSendExclusions = (sends: readonly string[], buses: readonly string[]): string[] => [
  ...sends.filter((send) => !send.startsWith('!')),
  ...buses.filter((bus) => isGuestBus(bus) && !sends.includes(excludedBus(bus))),
];

export const computeAudioRouting = (
  channels: readonly RoutedChannel[],
  extraBuses: readonly string[] = [],
  { hostWatchingHere = false } = {},
): AudioRoutingPlan => {
  const buses = listMixerBuses(channels, extraBuses);
  const plan: AudioRoutingPlan = { sends: {}, members: Object.fromEntries(buses.map((bus) => [bus, []])), silent: [] };
  for (const channel of channels) {
    if (channel.type === 'master') continue;
    // The operator's own device plays its return feed in this room, from where the sound would go round in circles.
    const wouldCircle = hostWatchingHere && isDesktopSound(channel.type) && channel.audioScope !== 'source';
    const wanted = channel.sends ? stripSendExclusions(channel.sends, buses) : buses;
    const sends = [...new Set(wanted)].filter(
      (bus) => buses.includes(bus) && bus !== ownBusOf(channel) && !(wouldCircle && isGuestBus(bus)),
    );
    plan.sends[channel.id] = sends;
    if (sends.length === 0) plan.silent.push(channel.id);
    for (const bus of sends) plan.members[bus]?.push(channel.id);
  }
  return plan;
};

/** The channel's whole send list with one bus switched. */
export const toggleChannelSend = (
  channel: RoutedChannel,
  bus: string,
  isOn: boolean,
  channels: readonly RoutedChannel[],
): string[] => {
  const own = ownBusOf(channel);
  const others = (channel.sends ?? listMixerBuses(channels)).filter(
    (send) => send !== bus && send !== excludedBus(bus) && send !== own,
  );
  if (bus === own) return others;
  if (isOn) return [...others, bus];
  return isGuestBus(bus) ? [...others, excludedBus(bus)] : others;
};

const IN_THE_ROOM = ['microphone', 'audio-interface', 'manual-external', 'daw-audio'];

export const canListenToType = (type: string): boolean => !isDesktopSound(type);

/** By default, the operator does not hear sources in their own room. */
export const isChannelListening = (type: string, listen: boolean | undefined): boolean =>
  canListenToType(type) && (listen ?? !IN_THE_ROOM.includes(type));
