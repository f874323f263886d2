import { type StudioAudioChannel, UNITY_FADER } from '../channels';

const FLOOR_DB = -60;
const BOOST_DB = 6;

export const dbToGain = (db: number): number => 10 ** (db / 20);

/** Microphones are quieter than all other sources, so they get this boost before their fader. */
export const micInputBoost = dbToGain(6);

export const clampFader = (fader: number): number => (Number.isNaN(fader) ? 0 : Math.min(100, Math.max(0, fader)));

/** Linear in decibels on either side of unity; the lowest position is silence. */
export const faderToDb = (fader: number): number => {
  const place = clampFader(fader);
  if (place === 0) return Number.NEGATIVE_INFINITY;
  if (place <= UNITY_FADER) return FLOOR_DB * (1 - place / UNITY_FADER);
  return (BOOST_DB * (place - UNITY_FADER)) / (100 - UNITY_FADER);
};

export const dbToFader = (db: number): number =>
  clampFader(db <= 0 ? UNITY_FADER * (1 - db / FLOOR_DB) : UNITY_FADER + (db * (100 - UNITY_FADER)) / BOOST_DB);

const INAUDIBLE_DB = -50;
/** Nobody hears the channel. A fade by hand often ends a little above the lowest position. */
export const isFaderDown = (fader: number): boolean => faderToDb(fader) <= INAUDIBLE_DB;

export const faderToGain = (fader: number): number => dbToGain(faderToDb(fader));

export const channelGain = (channel: StudioAudioChannel | undefined): number =>
  !channel || channel.muted ? 0 : faderToGain(Number.isFinite(channel.gain) ? channel.gain : UNITY_FADER);

/** With the first fader law, the Master's unity was at 100. A Master that was saved then keeps its loudness. */
export const migrateMasterTaper = (master: StudioAudioChannel): StudioAudioChannel => {
  if (master.taper === 2) return master;
  const old = Number.isFinite(master.gain) ? clampFader(master.gain) : 100;
  return { ...master, gain: Math.round(old * UNITY_FADER) / 100, taper: 2 };
};
