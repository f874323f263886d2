import { isContributing, isHoldingWebinar, type StudioState } from '../../runtime';
import { MASTER_CHANNEL, MICROPHONE_CHANNEL, mayCarryVoices, type StudioAudioChannel } from '../channels';
import { hasGuest } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { MASTER_BUS } from '../model/routing';
import { isOverruled } from '../model/solo';
import type { Show } from './audioPresence';

/** What an audience hears now. A recording has one, too, and so has the live of the operator's own phone. */
export const showOf = (state: StudioState): Show | undefined => {
  if (state.isVero) return 'broadcast';
  if (isHoldingWebinar(state)) return 'webinar';
  if (isContributing(state)) return 'show';
  return state.isRecordingLocal ? 'recording' : undefined;
};

/**
 * Who listens now. A recording and another person's show count as an audience. Guests hear each channel directly, not
 * through the Master.
 */
export type Listeners = 'audience' | 'guests' | 'none';
export const listenersOf = (state: StudioState): Listeners => {
  if (showOf(state)) return 'audience';
  return hasGuest(state.relays) ? 'guests' : 'none';
};

export type UnheardBecause = 'master-muted' | 'master-fader' | 'muted' | 'solo' | 'fader' | 'routing';

/**
 * Why the listeners do not hear a channel whose source works. Undefined if nothing keeps it away, and while the operator
 * holds "Talk": only that group hears them then.
 */
export const whyUnheard = (
  channels: Hearing['channels'],
  name: string,
  listeners: Listeners = 'audience',
): UnheardBecause | undefined => {
  const channel = channels[name];
  const master = channels[MASTER_CHANNEL];
  if (!channel || channel.isForTalk) return undefined;
  if (listeners === 'audience' && master?.muted) return 'master-muted';
  if (listeners === 'audience' && master?.gain === 0) return 'master-fader';
  if (channel.muted) return 'muted';
  if (isOverruled(channels, name)) return 'solo';
  if (channel.gain === 0) return 'fader';
  return listeners === 'audience' && !channel.sends.includes(MASTER_BUS) ? 'routing' : undefined;
};

export type UnheardVoice = { channel: string; because: UnheardBecause };
type Voice = { channel: string; because: UnheardBecause | undefined; level: number };

/** The microphones, inputs, DAW tracks and guests. */
const isVoice = (name: string, channel: StudioAudioChannel): boolean =>
  mayCarryVoices(name, channel) || channel.type === 'guest';

/** If none of them is heard while people are in the picture, that is hardly meant. */
export const isNobodyHeard = (channels: Hearing['channels'], isOneOfThem = isVoice): boolean =>
  Object.entries(channels).every(
    ([name, channel]) => !isOneOfThem(name, channel) || whyUnheard(channels, name) !== undefined,
  );

/**
 * Finds the voice that the operator is warned about. Their own Mic always counts. Another microphone may only pick up
 * somebody nearby, and a film may be muted on purpose, so they count only while they are louder than all that is heard.
 */
export const findUnheardVoice = (voices: readonly Voice[]): (UnheardVoice & { level: number }) | undefined => {
  const heard = Math.max(0, ...voices.map(({ because, level }) => (because ? 0 : level)));
  const unheard = voices.flatMap(({ channel, because, level }) => {
    const isOwn = channel === MICROPHONE_CHANNEL;
    // A fader at the bottom stays there for the next show, too.
    const isAccident = because === 'muted' || because === 'fader' || because?.startsWith('master');
    return because && (isOwn || (isAccident && level > heard)) ? [{ channel, because, level }] : [];
  });
  return unheard.toSorted((one, other) => other.level - one.level)[0];
};
