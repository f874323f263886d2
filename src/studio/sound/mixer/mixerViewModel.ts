import { guestNameOf, partOf } from '../../remote';
import type { StudioState } from '../../runtime';
import {
  COMPUTER_SOUND_CHANNEL,
  isBrowserTabAudioLabel,
  MASTER_CHANNEL,
  MICROPHONE_CHANNEL,
  type StudioAudioChannel,
  SYSTEM_AUDIO_CHANNEL,
  typeOfChannel,
  UNITY_FADER,
} from '../channels';
import { type HeardChannels, reachesViewers } from '../graph/routes';
import { isPhoneGuestChannelMuted, relayOfChannel } from '../guests/guestRelays';
import { activeGuestKeys } from '../guests/relayChannels';
import { clampFader, faderToDb } from '../model/gainLaw';
import { routedChannels } from '../model/routedChannels';
import {
  canListenToType,
  computeAudioRouting,
  guestIdOfBus,
  isChannelListening,
  MASTER_BUS,
  ownBusOf,
} from '../model/routing';
import { wantedMute } from '../model/solo';

const GO_WITH_THEIR_SOURCE = ['guest', 'screen-audio', 'media-audio'];

export type MixerBus = { id: string; label: string };

export const channelTitle = (label: string): string => {
  if (label === SYSTEM_AUDIO_CHANNEL) return 'Screen Share';
  if (label === COMPUTER_SOUND_CHANNEL) return 'Computer sound';
  // The name of a device often ends with the numbers of its sockets.
  return label.replace(/\s*\(\d[\d\s/&+.-]*\)\s*$/, '').trim() || label;
};

export const formatDb = (fader: number, withUnit: boolean): string => {
  const db = Math.round(faderToDb(fader) * 10) / 10;
  const sign = db === 0 ? '' : db > 0 ? '+' : '−';
  return `${sign}${Number.isFinite(db) ? Math.abs(db).toFixed(1) : '∞'}${withUnit ? ' dB' : ''}`;
};

const rankOf = (name: string): number => {
  if (name === MICROPHONE_CHANNEL) return 0;
  return name === COMPUTER_SOUND_CHANNEL || name === SYSTEM_AUDIO_CHANNEL ? 1 : 2;
};
const compareChannelNames = (a: string, b: string): number => rankOf(a) - rankOf(b) || a.localeCompare(b);

const outputLabelOf = (sends: readonly string[], buses: readonly MixerBus[]): string => {
  const first = buses.find(({ id }) => id === (sends.includes(MASTER_BUS) ? MASTER_BUS : sends[0]));
  if (!first) return 'Nowhere';
  if (sends.length > 1) return `${first.label} +${sends.length - 1}`;
  return buses.length > 1 ? `${first.label} only` : first.label;
};

const mixerStripModel = (key: string, channel: StudioAudioChannel) => {
  const type = typeOfChannel(key, channel);
  const connected = channel.connected !== false;
  return {
    key,
    title: channelTitle(channel.label || key),
    gain: clampFader(channel.gain),
    muted: channel.muted,
    /** The mute that applies when no solo is on. */
    ownMute: wantedMute(channel),
    soloed: channel.soloed ?? false,
    connected,
    error: channel.error,
    listen: isChannelListening(type, channel.listen),
    canListen: canListenToType(type),
    canEnable: key === SYSTEM_AUDIO_CHANNEL && !connected,
    canRemove: channel.removable === true && !GO_WITH_THEIR_SOURCE.includes(type) && key !== MICROPHONE_CHANNEL,
  };
};

/** Why the audience does not hear a channel, whatever its fader says. */
const offBecause = (
  { canEnable, muted }: ReturnType<typeof mixerStripModel>,
  sends: readonly string[],
  isInPreview: boolean,
) => {
  if (canEnable) return 'Offline';
  if (muted || !sends.includes(MASTER_BUS)) return 'Off air';
  return isInPreview ? 'Not on Vero' : undefined;
};

/** Everything that a mixer shows except the levels, which never go through React. */
export const buildMixerViewModel = (
  state: Pick<StudioState, 'channels' | 'relays' | 'system' | 'remoteProduction'>,
  heard: HeardChannels = {},
) => {
  const { channels } = state;
  const elsewhere = state.relays.filter((relay) => partOf(relay, state) === 'elsewhere');
  const relays = state.relays.filter((relay) => !elsewhere.includes(relay));
  const shown = Object.entries(channels)
    .filter(([name]) => name !== MASTER_CHANNEL && !isBrowserTabAudioLabel(name) && !relayOfChannel(elsewhere, name))
    .sort(([a], [b]) => compareChannelNames(a, b));
  const routed = routedChannels(Object.fromEntries(shown), relays);
  const plan = computeAudioRouting(routed, activeGuestKeys(relays));
  const strips = shown.map(([key, channel]) => {
    const own = routed.find(({ id }) => id === key);
    const strip = mixerStripModel(key, channel);
    const wanted = plan.sends[key] ?? [];
    const now = heard[key];
    const isInPreview = now?.isInPreview === true;
    const sends = now && !now.isHeldBack ? now.sends : wanted;
    return {
      ...strip,
      sends,
      isInPreview,
      /** Otherwise a solo would leave viewers in silence. */
      canSolo: reachesViewers(now) && !strip.ownMute,
      ownBus: own ? ownBusOf(own) : null,
      /** The operator's own phone is in the show, and would send the sound back to this computer. */
      isKeptFromGuests: wanted.some((bus) => !sends.includes(bus)),
      offBecause: offBecause(strip, sends, isInPreview),
    };
  });

  const buses = Object.keys(plan.members).map((id): MixerBus => {
    if (id === MASTER_BUS) return { id, label: 'Master' };
    const relay = relays.find(({ contributionId }) => contributionId === guestIdOfBus(id));
    const named = relay && (guestNameOf(relay) || 'Guest');
    return { id, label: strips.find(({ ownBus }) => ownBus === id)?.title ?? named ?? id };
  });

  const { gain = UNITY_FADER, muted = false } = channels[MASTER_CHANNEL] ?? {};
  return {
    buses,
    inputs: strips.map((strip) => ({
      ...strip,
      outputLabel: outputLabelOf(strip.sends, buses),
      personMuted: isPhoneGuestChannelMuted(relays, channels, strip.key),
    })),
    master: { gain: clampFader(gain), muted },
  };
};
export type MixerViewModel = ReturnType<typeof buildMixerViewModel>;
export type MixerInput = MixerViewModel['inputs'][number];

type MonitoringState = Pick<StudioState, 'speakers' | 'selectedSpeakerId' | 'monitoringEnabled' | 'outputMonitoring'>;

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
