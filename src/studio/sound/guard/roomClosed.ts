import { type Composition, isLayerSeen } from '../../composition';
import { isMicLikeChannel, mayCarryVoices } from '../channels';
import type { Hearing, RoutedChannel } from '../guests/whoHears';
import { isFaderDown } from '../model/gainLaw';
import { MASTER_BUS } from '../model/routing';
import { isMasterSilent } from '../model/solo';

const isOpen = ({ muted, gain, connected, error }: RoutedChannel): boolean =>
  !muted && !isFaderDown(gain) && connected !== false && !error;

/** "Talk" takes a microphone off the broadcast only while it is held. */
const isOffBroadcast = ({ isForTalk, isOnAir, sends }: RoutedChannel): boolean =>
  isForTalk ? isOnAir === false : !sends.includes(MASTER_BUS);

/**
 * Whether the people in the room are among themselves, as in the closed part of an event: Vero is muted, or "Broadcast"
 * is off in the room and nobody is heard. What is shown there may not be meant for viewers. A muted microphone alone
 * closes nothing.
 */
export const isRoomClosed = (channels: Hearing['channels'], shown: Composition): boolean => {
  if (isMasterSilent(channels)) return true;
  const open = Object.entries(channels).filter(([, channel]) => isOpen(channel));
  // A DAW says nothing about it: its click track is for the band alone.
  const isKeptOff = open.some(([name, channel]) => isMicLikeChannel(name, channel) && isOffBroadcast(channel));
  // Behind a picture for the break, a DAW plays music, and a guest may have been forgotten.
  const showsSomebody = [...shown.cameraSources, ...shown.remoteSources].some(isLayerSeen);
  const isSomebodyHeard = open.some(([name, channel]) => {
    const isVoice = showsSomebody && (mayCarryVoices(name, channel) || channel.type === 'guest');
    return (isVoice || isMicLikeChannel(name, channel)) && !isOffBroadcast(channel);
  });
  return isKeptOff && !isSomebodyHeard;
};
