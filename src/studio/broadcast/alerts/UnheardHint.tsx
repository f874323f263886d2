/*
 * Turns an unheard voice and its reason into a notice with one button. `wordsFor` picks the words
 * from the voice and the current channels, and the `key` among them decides whether the button
 * solves the matter at once or opens the mixer.
 */
import { MicOff } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { useNotices, useStore } from '../../runtime';
import {
  channelTitle,
  type Hearing,
  isMicLikeChannel,
  MICROPHONE_CHANNEL,
  othersMuted,
  othersOn,
  UNHEARD,
  type UnheardBecause,
  type UnheardVoice,
  unheardMatter,
  useSound,
} from '../../sound';

/** `key` is the button that solves it. Without one, the notice leads to the mixer. */
type Words = { title: string; text: string; key?: string };

/**
 * The Record type asks for words for each reason, so a new reason does not compile without them.
 * Faders and routing have no `key`, since they are set in the mixer.
 */
const WORDS: Record<UnheardBecause, Words> = {
  muted: { title: "You're muted", text: 'Did you want to talk? Click to unmute.', key: 'Unmute' },
  solo: { title: 'Solo is on', text: 'Only the soloed channel is heard, and you are not.', key: 'Clear solo' },
  fader: { title: "Your microphone's fader is at the bottom", text: 'Nobody hears you. Raise it in the mixer.' },
  routing: { title: 'Your microphone is off the broadcast', text: 'Turn on its "Broadcast" key in the mixer.' },
  'master-muted': { title: 'Vero audio is muted', text: 'Did you want to talk? Click to unmute.', key: 'Unmute Vero' },
  'master-fader': { title: 'The Master fader is at the bottom', text: 'Nobody hears you. Raise it in the mixer.' },
};

export const wordsFor = ({ channel, because }: UnheardVoice, channels: Hearing['channels']): Words => {
  // A channel that is no longer in the list still gets a title, made from its own name.
  const { label = channel, type = '' } = channels[channel] ?? {};
  const name = `“${channelTitle(label)}”`;
  if (channel === MICROPHONE_CHANNEL) {
    if (because !== 'muted') return WORDS[because];
    // Beside loudspeakers, the Mic hears the desk. Opened by mistake, it would add an echo.
    const on = othersOn(channels);
    // Channels that are on come first: with one on and another muted, the text speaks only of the
    // one that is on.
    if (on) return { ...WORDS.muted, text: `${on} Click to unmute your own microphone, too.` };
    const muted = othersMuted(channels);
    return muted ? { ...WORDS.muted, text: `${muted} Click to unmute only your own microphone.` } : WORDS.muted;
  }
  if (because === 'fader')
    return { title: `The fader of ${name} is at the bottom`, text: 'Nobody hears it. Raise it in the mixer.' };
  // Past this line the reason is a mute, which a button can undo.
  if (because !== 'muted') return WORDS[because];
  const text = isMicLikeChannel(channel, { type })
    ? 'Somebody is speaking there. Click to unmute.'
    : 'Nobody hears it. Click to unmute.';
  return { title: `${name} is muted`, text, key: 'Unmute' };
};

/** Once closed, it comes back after a new mute. */
export const UnheardHint = ({ voice, onOpenMixer }: { voice: UnheardVoice; onOpenMixer: () => void }) => {
  const { hearing, actions } = useSound();
  const { closeMatters } = useNotices().actions;
  // `key` is taken out before the other words are spread into the Notice, because React would take
  // it for the key of the element.
  const { key, ...words } = wordsFor(
    voice,
    useStore(hearing, ({ channels }) => channels),
  );
  return (
    <Notice icon={MicOff} tally="alert" {...words} onDismiss={() => closeMatters(UNHEARD, [unheardMatter(voice)])}>
      {key ? (
        <Button onClick={() => actions.letBeHeard(voice)}>{key}</Button>
      ) : (
        <Button onClick={onOpenMixer}>Open Mixer</Button>
      )}
    </Notice>
  );
};
