import { isContributing, isHoldingWebinar, type StudioState } from '../../runtime';
import { MASTER_CHANNEL } from '../channels';
import { hasGuest } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { isFaderDown } from '../model/gainLaw';
import { MASTER_BUS } from '../model/routing';
import { isOverruled } from '../model/solo';

export type Show = 'broadcast' | 'recording' | 'webinar' | 'show';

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
  if (listeners === 'audience' && master && isFaderDown(master.gain)) return 'master-fader';
  if (channel.muted) return 'muted';
  if (isOverruled(channels, name)) return 'solo';
  if (isFaderDown(channel.gain)) return 'fader';
  return listeners === 'audience' && !channel.sends.includes(MASTER_BUS) ? 'routing' : undefined;
};
