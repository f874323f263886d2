import { useStore } from '../../../store';
import { useSound } from '../createSound';

const SENT_AS_SPEECH = 'Sent as speech, in mono. For music, switch on Professional Music Mode in Settings, Audio.';

/** What operators who play have to know of a microphone; `undefined` while Music Mode is on. */
export const useSpeechNote = (): string | undefined =>
  useStore(useSound().processing, ({ musicMode }) => (musicMode ? undefined : SENT_AS_SPEECH));
