import { UNITY_FADER } from '../../ui/controls/unityFader';

export { UNITY_FADER };

/** One input of the mix, as the state keeps it. Channels are identified by their names. */
export type StudioAudioChannel = {
  /** The fader's position, 0 to 100. */
  gain: number;
  /** Its own mute, also during a solo. `isSilent` tells whether anybody hears it. */
  muted: boolean;
  monitoring?: boolean;
  mono?: boolean;
  /** Of the Master: the name of the soloed channel. */
  solo?: string;
  /** A solo had silenced it and ended by itself, so it is still muted. */
  closedBySolo?: boolean;
  /** Whether the operator hears it while the headphones key of the Master is on. */
  listen?: boolean;
  /** False while its "Broadcast" key is off. The groups decide about guests. */
  isOnAir?: boolean;
  type?: string;
  sourceId?: string;
  /** The name and the port of an added input's device, which may come back under another id. */
  deviceLabel?: string;
  devicePort?: string;
  /** The operator's own phone, whose microphone is in the same room. */
  isOwnPhone?: boolean;
  label?: string;
  connected?: boolean;
  removable?: boolean;
  ownership?: 'mixer' | 'external' | 'device-manager';
  createdAt?: number;
  /** The fader law with which the Master's gain was set; 2 is the present one. */
  taper?: number;
  dawHint?: Record<string, unknown>;
  mirroredContributorMute?: boolean;
  error?: string;
};
export type ChannelMap = Record<string, StudioAudioChannel>;

export const MICROPHONE_CHANNEL = 'Mic';
export const MASTER_CHANNEL = 'Master';
/** The sound that belongs to the shared screens and windows. */
export const SYSTEM_AUDIO_CHANNEL = 'System Audio';
/** The whole computer's sound. */
export const COMPUTER_SOUND_CHANNEL = 'Computer Sound';
export const AUDIO_INTERFACE_CHANNEL = 'Audio Interface';
/** All RTMP inputs share it. */
export const RTMP_CHANNEL = 'OBS Audio';
/** Followed by the clip's id. */
export const MEDIA_CHANNEL = 'media:';
/** Followed by the id of the guest's contribution. */
export const GUEST_CHANNEL = 'guest:';

export const defaultChannels: Readonly<ChannelMap> = {
  Mic: { gain: 78, muted: false, monitoring: true, mono: true },
  Master: { gain: UNITY_FADER, muted: false, monitoring: false, mono: false, taper: 2 },
};

export type ChannelType =
  | 'microphone'
  | 'audio-interface'
  | 'system-audio'
  | 'screen-audio'
  | 'camera-audio'
  | 'media-audio'
  | 'manual-external'
  | 'daw-audio'
  | 'guest'
  | 'master';

/** The Mic channel has no type in the state. */
export const typeOfChannel = (name: string, channel: StudioAudioChannel | undefined): string =>
  channel?.type ?? (name === MICROPHONE_CHANNEL ? 'microphone' : 'manual-external');

/** Sound that the computer itself plays, so the operator hears it without the monitor. */
export const isDesktopSound = (type: string | undefined): boolean => type === 'system-audio' || type === 'screen-audio';

/** A channel that somebody in the room speaks or plays into. */
export const isMicLikeChannel = (name: string, { type }: Pick<StudioAudioChannel, 'type'>): boolean =>
  name === MICROPHONE_CHANNEL || type === 'microphone' || type === 'audio-interface' || type === 'manual-external';

/** Whatever may carry the voices of the people in the room, through a DAW or the operator's own phone, too. */
export const mayCarryVoices = (name: string, channel: Pick<StudioAudioChannel, 'type' | 'isOwnPhone'>): boolean =>
  isMicLikeChannel(name, channel) || channel.type === 'daw-audio' || channel.isOwnPhone === true;

export const createMixerChannelRecord = (
  given: Partial<StudioAudioChannel> & { type: ChannelType },
  now = Date.now(),
): StudioAudioChannel => ({
  gain: UNITY_FADER,
  muted: false,
  monitoring: false,
  mono: false,
  sourceId: '',
  connected: false,
  removable: given.type !== 'master' && given.type !== 'microphone',
  ownership: given.type === 'guest' || given.type === 'manual-external' ? 'external' : 'mixer',
  createdAt: now,
  ...given,
});

export const guestChannelId = (guestId: string): string => {
  const plain = guestId
    .trim()
    .replace(/\s+/g, '-')
    .replace(/[^A-Za-z0-9._:-]/g, '');
  return `${GUEST_CHANNEL}${plain || 'unknown'}`;
};

/** Channels that appear by themselves. An input with one of these names would be replaced by them. */
const COME_LATER = [COMPUTER_SOUND_CHANNEL, SYSTEM_AUDIO_CHANNEL, RTMP_CHANNEL];

/**
 * The label, or the first free name of "label 2", "label 3" and so on. `claimed`: names that a channel may still take.
 */
export const freeInputName = (label: string, channels: ChannelMap, claimed: readonly string[] = []): string => {
  const isTaken = (name: string) => channels[name] !== undefined || [...COME_LATER, ...claimed].includes(name);
  let free = label;
  for (let number = 2; isTaken(free); number += 1) free = `${label} ${number}`;
  return free;
};

export const isAudioInputAlreadyAdded = (channels: ChannelMap, deviceId: string, selectedMicrophoneId: string) =>
  deviceId !== '' &&
  (deviceId === selectedMicrophoneId || Object.values(channels).some(({ sourceId }) => sourceId === deviceId));

const WEB_PAGE_TITLES = [
  /^https?:\/\//i,
  /<\/?title>/i,
  / [-|] (Google Chrome|Microsoft Edge|Mozilla Firefox)$/i,
  /^VarNelo(?: Vero)?(?: Studio)?(?:$| ?[-|·:–—])/i,
];

/** Whether a channel is named after a web page, and so was never an audio input. */
export const isBrowserTabAudioLabel = (label: string): boolean => {
  const title = label.trim().match(/^(.*) audio$/i)?.[1];
  return title !== undefined && WEB_PAGE_TITLES.some((pattern) => pattern.test(title.trim()));
};
