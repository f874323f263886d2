/*
 * Turns studio state into plain data for the mixer and for the monitoring controls. Channels are
 * filtered and sorted, each becomes a strip, and the strip is then joined with what the sound
 * graph reports at the moment. Buses are named after the strips exist, because a guest's bus takes
 * the title of that guest's strip, and output labels come last because they need the buses.
 * Nothing here changes state.
 */
import { isHeardWithoutMonitor } from '../../capture';
import { guestNameOf } from '../../remote';
import type { StudioState } from '../../runtime';
import {
  COMPUTER_SOUND_CHANNEL,
  isBrowserTabAudioLabel,
  MASTER_CHANNEL,
  MICROPHONE_CHANNEL,
  SYSTEM_AUDIO_CHANNEL,
  typeOfChannel,
  UNITY_FADER,
} from '../channels';
import { type HeardChannels, reachesViewers } from '../graph/routes';
import { isRelayMuted } from '../guests/guestRelays';
import type { Hearing, RoutedChannel } from '../guests/whoHears';
import { clampFader, faderToDb } from '../model/gainLaw';
import { canListenToType, guestIdOfBus, isChannelListening, MASTER_BUS } from '../model/routing';
import { isOverruled, soloedChannelOf } from '../model/solo';

/**
 * Channels of these types cannot be removed in the mixer, even if they are marked removable.
 */
const GO_WITH_THEIR_SOURCE = ['guest', 'screen-audio', 'media-audio'];

export type MixerBus = { id: string; label: string };

/**
 * "Loopback (3/4)" becomes "Loopback". A label that is nothing but such a bracket would end up
 * empty, so it is kept whole.
 */
export const channelTitle = (label: string): string => {
  if (label === SYSTEM_AUDIO_CHANNEL) return 'Screen Share';
  if (label === COMPUTER_SOUND_CHANNEL) return 'Computer sound';
  // The name of a device often ends with the numbers of its sockets.
  return label.replace(/\s*\(\d[\d\s/&+.-]*\)\s*$/, '').trim() || label;
};

export const formatDb = (fader: number, withUnit: boolean): string => {
  // Rounded before the sign is chosen: -0.01 dB becomes 0 and gets no minus. Infinity survives the
  // rounding and is written as "−∞".
  const db = Math.round(faderToDb(fader) * 10) / 10;
  const sign = db === 0 ? '' : db > 0 ? '+' : '−';
  return `${sign}${Number.isFinite(db) ? Math.abs(db).toFixed(1) : '∞'}${withUnit ? ' dB' : ''}`;
};

const rankOf = (name: string): number => {
  if (name === MICROPHONE_CHANNEL) return 0;
  return name === COMPUTER_SOUND_CHANNEL || name === SYSTEM_AUDIO_CHANNEL ? 1 : 2;
};
/**
 * Mic first, then computer sound and screen share, then the rest by name. It compares the
 * channels' keys, not the titles on screen.
 */
const compareChannelNames = (a: string, b: string): number => rankOf(a) - rankOf(b) || a.localeCompare(b);

/**
 * The Master names the output whenever it is among the sends, wherever it stands in the list;
 * otherwise the first send does. Three sends with the Master read "Master +2". "Only" is added
 * just when there are other buses to choose from. No send, or one without a bus, gives "Nowhere".
 */
const outputLabelOf = (sends: readonly string[], buses: readonly MixerBus[]): string => {
  const first = buses.find(({ id }) => id === (sends.includes(MASTER_BUS) ? MASTER_BUS : sends[0]));
  if (!first) return 'Nowhere';
  if (sends.length > 1) return `${first.label} +${sends.length - 1}`;
  return buses.length > 1 ? `${first.label} only` : first.label;
};

const mixerStripModel = (key: string, channels: Hearing['channels'], channel: RoutedChannel) => {
  // The name of the soloed channel. Each strip compares itself with it, and the silenced ones show
  // its title.
  const soloed = soloedChannelOf(channels);
  const type = typeOfChannel(key, channel);
  const connected = channel.connected !== false;
  return {
    key,
    title: channelTitle(channel.label || key),
    gain: clampFader(channel.gain),
    muted: channel.muted,
    soloed: soloed === key,
    /** The soloed channel, because of which nobody hears this one. */
    silencedBy: isOverruled(channels, key) ? channelTitle(channels[soloed ?? '']?.label || (soloed ?? '')) : undefined,
    connected,
    error: channel.error,
    listen: isChannelListening(type, channel.listen),
    canListen: canListenToType(type),
    needsMonitor: !isHeardWithoutMonitor(type),
    canEnable: key === SYSTEM_AUDIO_CHANNEL && !connected,
    canRemove: channel.removable === true && !GO_WITH_THEIR_SOURCE.includes(type) && key !== MICROPHONE_CHANNEL,
  };
};

/** Why the audience does not hear a channel, whatever its fader says. */
const offBecause = (
  { canEnable, muted, silencedBy }: ReturnType<typeof mixerStripModel>,
  sends: readonly string[],
  isInPreview: boolean,
) => {
  // The order matters: a screen share without a connection may be muted as well, but "Offline" is
  // what the operator can act on. The preview counts last, for a channel that would otherwise
  // reach the Master.
  if (canEnable) return 'Offline';
  if (muted || silencedBy !== undefined || !sends.includes(MASTER_BUS)) return 'Off air';
  return isInPreview ? 'Not on Vero' : undefined;
};

/** Everything that a mixer shows except the levels, which never go through React. */
export const buildMixerViewModel = (
  { relays, hearing: { channels, guests } }: Pick<StudioState, 'relays'> & { hearing: Hearing },
  heard: HeardChannels = {},
) => {
  // The Master has its own place in the result, so it gets no strip.
  const shown = Object.entries(channels)
    .filter(([name]) => name !== MASTER_CHANNEL && !isBrowserTabAudioLabel(name))
    .sort(([a], [b]) => compareChannelNames(a, b));
  const strips = shown.map(([key, channel]) => {
    const strip = mixerStripModel(key, channels, channel);
    const { sends: wanted, ownBus } = channel;
    const now = heard[key];
    const isInPreview = now?.isInPreview === true;
    // What the graph reports wins over the wanted routing, except when the channel is held back or
    // the graph knows nothing of it. Then the strip shows where the sound is meant to go.
    const sends = now && !now.isHeldBack ? now.sends : wanted;
    return {
      ...strip,
      sends,
      isInPreview,
      /** Otherwise a solo would leave viewers in silence. */
      canSolo: reachesViewers(now) && !strip.muted,
      ownBus,
      /** The operator's own phone is in the show, and would send the sound back to this computer. */
      isKeptFromGuests: wanted.some((bus) => !sends.includes(bus)),
      offBecause: offBecause(strip, sends, isInPreview),
    };
  });

  // The strip's title comes first, so that a guest has the same name on both. A guest without a
  // strip is named from the relay, and a bus without either shows its id.
  const labelOf = (bus: string): string => {
    const relay = relays.find(({ contributionId }) => contributionId === guestIdOfBus(bus));
    const named = relay && (guestNameOf(relay) || 'Guest');
    return strips.find(({ ownBus }) => ownBus === bus)?.title ?? named ?? bus;
  };
  const buses: MixerBus[] = [
    { id: MASTER_BUS, label: 'Master' },
    ...guests.map(({ bus }) => ({ id: bus, label: labelOf(bus) })),
  ];

  // A state without a Master channel counts as unmuted, with the fader at unity.
  const { gain = UNITY_FADER, muted = false } = channels[MASTER_CHANNEL] ?? {};
  return {
    buses,
    inputs: strips.map((strip) => ({
      ...strip,
      outputLabel: outputLabelOf(strip.sends, buses),
      personMuted: isRelayMuted(relays, channels, strip.key),
    })),
    master: { gain: clampFader(gain), muted },
  };
};
export type MixerViewModel = ReturnType<typeof buildMixerViewModel>;
export type MixerInput = MixerViewModel['inputs'][number];

type MonitoringState = Pick<StudioState, 'speakers' | 'selectedSpeakerId' | 'monitoringEnabled' | 'outputMonitoring'>;

/**
 * A selected speaker that is no longer in the list reads "Disconnected" while monitoring is on,
 * and its id is kept. The selection alone is enough for `canEnable`, even with an empty list.
 */
export const buildMonitoringModel = (state: MonitoringState) => {
  const outputs = state.speakers.map(({ deviceId, label }) => ({ id: deviceId, label: label || 'Audio output' }));
  const selected = outputs.find(({ id }) => id === state.selectedSpeakerId);
  return {
    enabled: state.monitoringEnabled,
    canEnable: state.selectedSpeakerId !== '' || outputs.length > 0,
    outputLabel: state.monitoringEnabled ? (selected?.label ?? 'Disconnected') : 'Off',
    error: state.outputMonitoring.message,
    outputs,
    selectedOutputId: state.selectedSpeakerId,
  };
};
export type MonitoringModel = ReturnType<typeof buildMonitoringModel>;
