import './mixer.css';
import { useMemo } from 'react';
import { derive, useStore } from '../../../store';
import { isListed } from '../../capture';
import { guestNameOf } from '../../remote';
import { type StudioState, useStudioStore } from '../../runtime';
import { MASTER_CHANNEL, MICROPHONE_CHANNEL, mayCarryVoices } from '../channels';
import { useSound } from '../createSound';
import type { HeardChannels } from '../graph/routes';
import { isTold } from '../guard/missed';
import { missedWords } from '../guard/missedWords';
import { listenersOf } from '../guard/whyUnheard';
import { busKeyOf } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { otherMicrophoneUsed } from '../inputs/otherMicrophone';
import { isFaderDown } from '../model/gainLaw';
import { guestBusId } from '../model/routing';
import { isSilent } from '../model/solo';
import { isMicrophoneLost } from '../surfaces/MicrophoneRecovery';
import { areOnlyGuestsHeard, besidesMic, heardDuringTalk } from './othersOn';
import { unheardGuests } from './unheardGuests';

const NAMES = new Intl.ListFormat('en-GB');
const ONLY_GUESTS = 'Only your guests are heard.';

type Situation = { state: StudioState; hearing: Hearing; heard: HeardChannels };

/**
 * The guests who hear the room, also through a DAW. "Mute Vero" does not change that. The operator's own phone does not
 * count.
 */
const guestsInEarshot = ({ state: { channels, relays }, heard }: Situation): string[] => {
  const buses = Object.entries(channels).flatMap(([name, channel]) =>
    mayCarryVoices(name, channel) && !isSilent(channels, name) && !isFaderDown(channel.gain)
      ? (heard[name]?.sends ?? [])
      : [],
  );
  return relays
    .filter((relay) => !relay.ownerDevice && buses.includes(guestBusId(busKeyOf(relay))))
    .map((one) => guestNameOf(one) || 'Guest');
};

/** The first thing that keeps somebody from hearing or being heard as they expect. */
export const soundAlertOf = (situation: Situation): string | undefined => {
  const { state, hearing } = situation;
  const { channels, microphones, selectedMicrophoneId, outputMonitoring } = state;
  const hasAudience = listenersOf(state) === 'audience';
  const onlyGuests = hasAudience && areOnlyGuestsHeard(hearing.channels, state.relays) ? ONLY_GUESTS : undefined;
  const { on, off } = besidesMic(hearing.channels);
  /** What there is besides the Mic, which nobody hears. */
  const others = on ? `${on} ${off}`.trim() : (onlyGuests ?? (off || 'Nobody hears you.'));
  const mic = channels[MICROPHONE_CHANNEL];
  // First, because people speak freely now. A desk may carry their voices while the Mic has no device.
  const guests = channels[MASTER_CHANNEL]?.muted ? guestsInEarshot(situation) : [];
  if (guests.length > 0)
    return `Vero is muted. ${NAMES.format(guests)} still ${guests.length === 1 ? 'hears' : 'hear'} the room.`;
  const duringTalk = hasAudience && heardDuringTalk(hearing.channels);
  if (duringTalk) return duringTalk;
  // The operator may have closed the notice about it, and somebody goes on speaking there.
  const missed = state.missed.findLast((one) => isTold(one) && one.because !== 'stopped');
  const isOwnMute = missed?.because === 'muted' && missed.channels.includes(MICROPHONE_CHANNEL);
  if (missed && !isOwnMute) return `${missedWords(missed, hearing, state).title}.`;
  if (isMicrophoneLost(mic))
    return isListed(microphones, selectedMicrophoneId) ? mic?.error : `No microphone is connected. ${others}`;
  if (mic?.muted && hasAudience) return `Your microphone is muted. ${others}`;
  return onlyGuests ?? otherMicrophoneUsed(state) ?? outputMonitoring.message;
};

/**
 * What screen readers read out. A notice speaks for itself when it comes; from here it would be heard again after each
 * pause of whoever speaks, even once it is closed.
 */
export const spokenAlertOf = ({ state, ...situation }: Situation): string | undefined =>
  soundAlertOf({ ...situation, state: { ...state, missed: [] } });

const useAlert = (alertOf: typeof soundAlertOf): string | undefined => {
  const { hearing, heard } = useSound();
  const store = useStudioStore();
  const alerts = useMemo(() => {
    const situation = () => ({ state: store.getState(), hearing: hearing.getState(), heard: heard.getState() });
    return derive([store, hearing, heard], situation, alertOf);
  }, [store, hearing, heard, alertOf]);
  return useStore(alerts, (text) => text);
};

/** Guests may wait for their part, so this is no alert. */
const useUnheardGuests = () => {
  const { hearing, guestGroups } = useSound();
  const store = useStudioStore();
  const unheard = useMemo(() => {
    const situation = () => ({ state: store.getState(), hearing: hearing.getState(), groups: guestGroups.getState() });
    return derive([store, hearing, guestGroups], situation, unheardGuests);
  }, [store, hearing, guestGroups]);
  return { text: useStore(unheard, (told) => told?.text), tip: useStore(unheard, (told) => told?.tip) };
};

export const SoundAlert = () => {
  const alert = useAlert(soundAlertOf);
  const spoken = useAlert(spokenAlertOf);
  const unheard = useUnheardGuests();
  const isMusicMode = useStore(useSound().processing, ({ musicMode }) => musicMode);
  const text = alert ?? unheard.text ?? (isMusicMode ? 'Music Mode is on.' : undefined);
  return (
    <>
      <span
        className={`${alert ? 'mixer-alert' : 'note'} grow cut`}
        title={text && text === unheard.text ? `${text} ${unheard.tip}` : text}
      >
        {text}
      </span>
      <span className="hidden-text" role="status">
        {unheard.text && `${unheard.text} ${unheard.tip}`}
      </span>
      {/* Stays in the page while it is empty: only then do screen readers read a new text out. */}
      <span className="hidden-text" role="alert">
        {spoken}
      </span>
    </>
  );
};
