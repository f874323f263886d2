/*
 * Puts a sound problem into words for the operator: a title, an advice and, where one press solves
 * it, the label of that key. The reason in `because` picks the sentence, and names are looked up
 * in the channels as they are now. For the event log, the problems of before and now are compared,
 * and the line of a new alarm reuses the words of its notice. Nothing is kept between calls, so
 * the caller has to supply the earlier list.
 */
import { guestNameOf } from '../../remote';
import type { StudioState } from '../../runtime';
import { isMicLikeChannel, MASTER_CHANNEL, MICROPHONE_CHANNEL } from '../channels';
import { relayOfChannel } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { channelTitle } from '../mixer/mixerViewModel';
import { besidesMic } from '../mixer/othersOn';
import { soloedChannelOf } from '../model/solo';
import type { Missed } from './missed';
import { showOf } from './whyUnheard';

/** `key` is the button that solves it. Without one, the notice leads to the mixer. */
export type MissedWords = { title: string; text: string; key?: string };

type Channels = Hearing['channels'];

/**
 * Puts a comma between names and a plain “and” before the last: “Ada, Ben and Cy”.
 */
const NAMES = new Intl.ListFormat('en-GB');
const silenceIn = (state: StudioState): string => {
  // `showOf` answers 'recording' only when no other show runs. A recording beside a broadcast
  // therefore goes on to the next line, which names both audiences.
  if (showOf(state) === 'recording') return 'Your recording has no sound.';
  return state.isRecordingLocal ? 'Viewers and your recording hear nothing.' : 'Viewers hear nothing.';
};
/**
 * `||` and not `??`, so that an empty label gives way to the channel's name, just as a missing one
 * does.
 */
const titleOf = (channels: Channels, name = ''): string => channelTitle(channels[name]?.label || name);

/**
 * The Master in first place means that the whole show is silent, and the next name is the source
 * to blame. [MASTER_CHANNEL, 'Film'] says that no audio reaches the show and explains Film.
 * ['Film'] alone says that only Film is missing.
 */
const wordsOfStopped = ([first, ...others]: readonly string[], channels: Channels, state: StudioState): MissedWords => {
  const show = showOf(state) ?? 'broadcast';
  const place = show === 'broadcast' ? 'live broadcast' : show;
  const isAll = first === MASTER_CHANNEL;
  const name = isAll ? others[0] : first;
  const nothing = `No audio is reaching the ${place}`;
  // Reached when the Master is listed alone, or when the list is empty. There is no source to
  // explain then.
  if (name === undefined) return { title: nothing, text: `Your sources are playing, but the ${place} is silent.` };
  // Without a line, a guest has no channel.
  const guest = relayOfChannel(state.absentGuests, name);
  const source = guest ? guestNameOf(guest) : titleOf(channels, name);
  const channel = channels[name];
  // The order matters: a DAW's own error is the most exact answer, then comes advice for a
  // microphone that reports no error. A name without a channel fails both checks and gets the
  // general sentence, with more advice if it belongs to an absent guest.
  const reason = () => {
    if (channel?.type === 'daw-audio' && channel.error) return `In Sources: ${channel.error}.`;
    // A device that was unplugged has an error.
    if (channel && isMicLikeChannel(name, channel) && !channel.error)
      return `“${source}” gives no sound. It may be muted on the device or in the computer's sound settings, or be the wrong input.`;
    const stopped = `The “${source}” source stopped producing audio (the track ended, disconnected, or was detached from the mixer).`;
    if (!guest) return stopped;
    return `${stopped} ${source}'s connection is lost. If it does not come back by itself, ask them to join again.`;
  };
  return { title: isAll ? nothing : `“${source}” is not reaching the ${place}`, text: reason() };
};

const wordsOfMutedMic = (channels: Channels): MissedWords => {
  const { on, off } = besidesMic(channels);
  const words = { title: "You're muted", key: 'Unmute' };
  if (!on && !off) return { ...words, text: 'Did you want to talk? Click to unmute.' };
  // Beside loudspeakers, the Mic hears the desk. Opened by mistake, it would add an echo.
  const means = on ? 'Click to unmute your own microphone, too.' : 'Click to unmute only your own microphone.';
  // Whichever of the two is empty drops out, so no stray space is left in the text.
  return { ...words, text: [on, off, means].filter(Boolean).join(' ') };
};

/** What is missed, and what to do about it. */
export const missedWords = (
  { because, channels: names }: Missed,
  { channels }: Hearing,
  state: StudioState,
): MissedWords => {
  // Cases about a single channel use the first name. 'stopped' and 'group' read the whole list,
  // and 'solo' looks for the soloist in the channels.
  const [name = ''] = names;
  const isOwn = name === MICROPHONE_CHANNEL;
  const title = `“${titleOf(channels, name)}”`;
  const isOnlyRecorded = showOf(state) === 'recording';
  const silence = silenceIn(state);
  const inMixer = 'Raise it in the mixer.';
  // There is no default, so under strict null checks a new reason without a case is a type error.
  switch (because) {
    case 'stopped':
      return wordsOfStopped(names, channels, state);
    case 'group': {
      const guests = NAMES.format(names.map((voice) => titleOf(channels, voice)));
      return {
        title: `${isOnlyRecorded ? 'Your recording has no sound from' : 'Viewers do not hear'} ${guests}`,
        text: 'They are in the picture, but their group is off the broadcast.',
        key: 'Let them be heard',
      };
    }
    case 'solo': {
      const soloed = soloedChannelOf(channels) ?? '';
      const soloist = `“${titleOf(channels, soloed)}”`;
      // A muted soloist still keeps the others silent, so the title must not claim that the
      // soloist is heard.
      return {
        title: channels[soloed]?.muted ? `${soloist} is muted, and nobody else is heard` : `Only ${soloist} is heard`,
        text: 'Its solo is on. Everybody else is silent until you clear it.',
        key: 'Clear solo',
      };
    }
    case 'master-muted':
      return { title: 'Vero audio is muted', text: `${silence} Click to unmute.`, key: 'Unmute Vero' };
    case 'master-fader':
      return { title: 'The Master fader is at the bottom', text: `${silence} ${inMixer}` };
    case 'fader':
      return isOwn
        ? { title: "Your microphone's fader is at the bottom", text: `Nobody hears you. ${inMixer}` }
        : { title: `The fader of ${title} is at the bottom`, text: `Nobody hears it. ${inMixer}` };
    case 'routing':
      return {
        title: `${isOwn ? 'Your microphone' : title} is off the broadcast`,
        text: 'Its "Broadcast" key in the mixer is off.',
        key: 'Turn it on',
      };
    case 'muted':
      return isOwn
        ? wordsOfMutedMic(channels)
        : { title: `${title} is muted`, text: 'Nobody hears it. Click to unmute.', key: 'Unmute' };
  }
};

/** The event log tells when the alarm comes and goes, and when a notice about an unheard voice comes. */
export const missedLines = (
  before: readonly Missed[],
  now: readonly Missed[],
  hearing: Hearing,
  state: StudioState,
): string[] => {
  const isStopped = ({ because }: Missed) => because === 'stopped';
  // Only whether there is an alarm counts. If one stopped source gives way to another between two
  // calls, no line is written.
  const [was, is] = [before.find(isStopped), now.find(isStopped)];
  const lines: string[] = [];
  if (is && !was) {
    const { title, text } = missedWords(is, hearing, state);
    // With [MASTER_CHANNEL, 'Film'] the line ends in “stage=capture source=Film”. With the Master
    // alone no source can be named, and it ends in “stage=mixer”.
    const source = is.channels.find((name) => name !== MASTER_CHANNEL);
    lines.push(`${title} - ${text} (${source === undefined ? 'stage=mixer' : `stage=capture source=${source}`})`);
  }
  // A guest who has lost their place is not back, nor is a source that the operator has removed.
  if (was?.channels.every((name) => name in hearing.channels) && !is) {
    const show = showOf(state);
    // Without a show nothing has been restored: the alarm went because the show ended.
    if (show) lines.push(`audio restored to the ${show === 'broadcast' ? 'live broadcast' : show}`);
  }
  // `every` is true for an empty list too, so the first notice that is not an alarm writes this
  // line. Further ones add nothing until all of them have gone.
  if (now.some((one) => !isStopped(one)) && before.every(isStopped))
    lines.push("You're muted (advisory - no recovery)");
  return lines.map((line) => `[audio:guard] ${line}`);
};
