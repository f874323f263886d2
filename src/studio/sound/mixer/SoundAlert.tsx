import './mixer.css';
import { useStore } from '../../../store';
import { isListed } from '../../capture';
import { guestNameOf } from '../../remote';
import { type StudioState, useStudio } from '../../runtime';
import { type ChannelMap, isMicLikeChannel, MASTER_CHANNEL, MICROPHONE_CHANNEL } from '../channels';
import { useSound } from '../createSound';
import type { HeardChannels } from '../graph/routes';
import { listenersOf } from '../guard/unheardVoice';
import { busKeyOf } from '../guests/guestRelays';
import { otherMicrophoneUsed } from '../inputs/otherMicrophone';
import { channelGain } from '../model/gainLaw';
import { guestBusId } from '../model/routing';
import { isMicrophoneLost } from '../surfaces/MicrophoneRecovery';
import { othersMuted, othersOn } from './othersOn';

const NAMES = new Intl.ListFormat('en-GB');
/** What there is besides the Mic, which nobody hears. */
const besidesMic = (channels: ChannelMap) => othersOn(channels) || othersMuted(channels) || 'Nobody hears you.';

/** The guests who hear a microphone. "Mute Vero" does not change that. The operator's own phone does not count. */
const guestsInEarshot = ({ channels, relays }: StudioState, heard: HeardChannels): string[] => {
  const buses = Object.entries(channels).flatMap(([name, channel]) =>
    isMicLikeChannel(name, channel) && channelGain(channel) > 0 ? (heard[name]?.sends ?? []) : [],
  );
  return relays
    .filter((relay) => !relay.ownerDevice && buses.includes(guestBusId(busKeyOf(relay))))
    .map((one) => guestNameOf(one) || 'Guest');
};

/** The first thing that keeps somebody from hearing or being heard as they expect. */
export const soundAlertOf = (state: StudioState, heard: HeardChannels): string | undefined => {
  const { channels, microphones, selectedMicrophoneId, outputMonitoring } = state;
  const mic = channels[MICROPHONE_CHANNEL];
  // First, because people speak freely now. A desk may carry their voices while the Mic has no device.
  const guests = channels[MASTER_CHANNEL]?.muted ? guestsInEarshot(state, heard) : [];
  if (guests.length > 0)
    return `Vero is muted. ${NAMES.format(guests)} still ${guests.length === 1 ? 'hears' : 'hear'} the room.`;
  if (isMicrophoneLost(mic))
    return isListed(microphones, selectedMicrophoneId)
      ? mic?.error
      : `No microphone is connected. ${besidesMic(channels)}`;
  if (mic?.muted && listenersOf(state) === 'audience') return `Your microphone is muted. ${besidesMic(channels)}`;
  return otherMicrophoneUsed(state) ?? outputMonitoring.message;
};

/** Stays in the page while it is empty: only then do screen readers read a new text out. */
export const SoundAlert = () => {
  const { heard, processing } = useSound();
  const heardNow = useStore(heard, (all) => all);
  const alert = useStudio((state) => soundAlertOf(state, heardNow));
  const isMusicMode = useStore(processing, ({ musicMode }) => musicMode);
  const text = alert ?? (isMusicMode ? 'Music Mode is on.' : undefined);
  return (
    <span className={`${alert ? 'mixer-alert' : 'note'} grow cut`} role="alert" title={text}>
      {text}
    </span>
  );
};
