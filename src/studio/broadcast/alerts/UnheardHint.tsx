import { MicOff } from 'lucide-react';
import { useState } from 'react';
import { Button, Notice } from '../../../ui';
import { MICROPHONE_CHANNEL, type UnheardBecause, type UnheardVoice, useSound } from '../../sound';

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

const wordsFor = ({ channel, because }: UnheardVoice): Words =>
  because === 'muted' && channel !== MICROPHONE_CHANNEL
    ? { title: `"${channel}" is muted`, text: 'Somebody is speaking there. Click to unmute.', key: 'Unmute' }
    : WORDS[because];

/** Stays closed while the operator keeps speaking. The next time, it is a new notice. */
export const UnheardHint = ({ voice, onOpenMixer }: { voice: UnheardVoice; onOpenMixer: () => void }) => {
  const { letBeHeard } = useSound().actions;
  const [isClosed, setClosed] = useState(false);
  if (isClosed) return null;
  const { key, ...words } = wordsFor(voice);
  return (
    <Notice icon={MicOff} {...words}>
      {key ? (
        <Button onClick={() => letBeHeard(voice)}>{key}</Button>
      ) : (
        <Button onClick={onOpenMixer}>Open Mixer</Button>
      )}
      <Button kind="quiet" onClick={() => setClosed(true)}>
        Close
      </Button>
    </Notice>
  );
};
