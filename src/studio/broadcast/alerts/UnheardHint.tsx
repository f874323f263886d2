import { MicOff } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { type StudioState, useNotices, useStudio } from '../../runtime';
import {
  channelTitle,
  isMicLikeChannel,
  MICROPHONE_CHANNEL,
  UNHEARD,
  type UnheardBecause,
  type UnheardVoice,
  unheardMatter,
  useSound,
} from '../../sound';

type Channel = StudioState['channels'][string];
/** `key` is the button that solves it. Without one, the notice leads to the mixer. */
type Words = { title: string; text: string; key?: string };

const WORDS: Record<UnheardBecause, Words> = {
  muted: { title: "You're muted", text: 'Did you want to talk? Click to unmute.', key: 'Unmute' },
  solo: { title: 'Solo is on', text: 'Only the soloed channel is heard, and you are not.', key: 'Clear solo' },
  fader: { title: "Your microphone's fader is at the bottom", text: 'Nobody hears you. Raise it in the mixer.' },
  routing: { title: 'Your microphone is off the broadcast', text: 'Turn on its "Broadcast" key in the mixer.' },
  'master-muted': { title: 'Vero audio is muted', text: 'Did you want to talk? Click to unmute.', key: 'Unmute Vero' },
  'master-fader': { title: 'The Master fader is at the bottom', text: 'Nobody hears you. Raise it in the mixer.' },
};

const wordsFor = ({ channel, because }: UnheardVoice, { label = channel, type = '' }: Partial<Channel> = {}): Words => {
  const isOwn = channel === MICROPHONE_CHANNEL;
  const name = `“${channelTitle(label)}”`;
  if (!isOwn && because === 'fader')
    return { title: `The fader of ${name} is at the bottom`, text: 'Viewers do not hear it. Raise it in the mixer.' };
  if (isOwn || because !== 'muted') return WORDS[because];
  const text = isMicLikeChannel(channel, { type })
    ? 'Somebody is speaking there. Click to unmute.'
    : 'Viewers do not hear it. Click to unmute.';
  return { title: `${name} is muted`, text, key: 'Unmute' };
};

/** Once closed, it comes back after a new mute. */
export const UnheardHint = ({ voice, onOpenMixer }: { voice: UnheardVoice; onOpenMixer: () => void }) => {
  const { letBeHeard } = useSound().actions;
  const { closeMatters } = useNotices().actions;
  const channel = useStudio(({ channels }) => channels[voice.channel]);
  const { key, ...words } = wordsFor(voice, channel);
  return (
    <Notice icon={MicOff} {...words} onDismiss={() => closeMatters(UNHEARD, [unheardMatter(voice)])}>
      {key ? (
        <Button onClick={() => letBeHeard(voice)}>{key}</Button>
      ) : (
        <Button onClick={onOpenMixer}>Open Mixer</Button>
      )}
    </Notice>
  );
};
