import type { GuestRelay } from '../../remote';
import { MICROPHONE_CHANNEL, mayCarryVoices } from '../channels';
import { type UnheardBecause, whyUnheard } from '../guard/whyUnheard';
import { isHeardUnseen, isRelayMuted, relayOfChannel } from '../guests/guestRelays';
import { type Hearing, isTalkMicrophone, type RoutedChannel } from '../guests/whoHears';
import { soloedChannelOf } from '../model/solo';
import { channelTitle } from './mixerViewModel';

type Channels = Hearing['channels'];

const NAMES = new Intl.ListFormat('en-GB');

/** The working inputs of the room that are heard, or are unheard for this reason. */
const roomInputs = (channels: Channels, because?: UnheardBecause): [name: string, channel: RoutedChannel][] =>
  Object.entries(channels).filter(
    ([name, channel]) =>
      mayCarryVoices(name, channel) &&
      channel.connected !== false &&
      !channel.error &&
      whyUnheard(channels, name) === because,
  );

const sentence = (inputs: ReturnType<typeof roomInputs>, are: string): string => {
  const names = inputs.map(([name, { label = name }]) => `“${channelTitle(label)}”`);
  return names.length > 0 ? `${NAMES.format(names)} ${names.length === 1 ? 'is' : 'are'} ${are}.` : '';
};
/**
 * What there is besides the Mic: "“Music” is on." and "“Voice” is muted." or "“Voice” is off the broadcast." A desk or a
 * DAW may carry the whole show, and the Mic is then muted on purpose. Whoever opens only the Mic would send out the wrong
 * sound.
 */
export const besidesMic = (channels: Channels): { on: string; off: string } => {
  const others = (because?: UnheardBecause) =>
    roomInputs(channels, because).filter(([name]) => name !== MICROPHONE_CHANNEL);
  const off = [sentence(others('muted'), 'muted'), sentence(others('routing'), 'off the broadcast')];
  return { on: sentence(others(), 'on'), off: off.filter(Boolean).join(' ') };
};

/** "“Voice” is still heard." It may pick up what the operator says to a group while "Talk" is held. */
export const heardBesideTalk = (channels: Channels): string =>
  sentence(
    roomInputs(channels).filter(([name, channel]) => !isTalkMicrophone(name, channel)),
    'still heard',
  );

export const heardDuringTalk = (channels: Channels): string =>
  Object.values(channels).some(({ isForTalk }) => isForTalk) ? heardBesideTalk(channels) : '';

/** Whether guests are heard, but nobody in the room, as in a break. A solo has a notice of its own. */
export const areOnlyGuestsHeard = (channels: Channels, relays: readonly GuestRelay[]): boolean => {
  const speaks = (name: string): boolean => {
    const relay = relayOfChannel(relays, name);
    const isThere = relay !== undefined && isHeardUnseen(relay) && !isRelayMuted(relays, channels, name);
    return isThere && whyUnheard(channels, name) === undefined;
  };
  const isClosed = soloedChannelOf(channels) === undefined && roomInputs(channels).length === 0;
  return isClosed && Object.keys(channels).some(speaks);
};
