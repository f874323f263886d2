/** One input of the mix, as the Studio's state keeps it. Its name is its identity everywhere. */
export type StudioAudioChannel = {
  /** The fader's position, 0 to 100. */
  gain: number;
  muted: boolean;
  monitoring?: boolean;
  mono?: boolean;
  soloed?: boolean;
  listen?: boolean;
  /** The buses that hear it; every bus when absent. */
  sends?: string[];
  type?: string;
  sourceId?: string;
  label?: string;
  connected?: boolean;
  removable?: boolean;
  ownership?: 'mixer' | 'external' | 'device-manager';
  createdAt?: number;
  /** Which fader law the Master's gain was set by; 2 is the present one. */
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

export const defaultChannels: Readonly<ChannelMap> = {
  Mic: { gain: 78, muted: false, monitoring: true, mono: true },
  Master: { gain: 75, muted: false, monitoring: false, mono: false, taper: 2 },
};
export const defaultAudioLevels: Readonly<Record<string, number>> = { Mic: 0, Master: 0 };
