import { useState } from 'react';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useCapture } from '../../capture';
import { useSourceDialogs } from '../createSourceDialogs';

const WHAT_IS_MISSING =
  'The share brings what Windows plays. Music from a DAW on ASIO (Cubase, Ableton, FL Studio) goes straight to the ' +
  'audio interface and is not in it';
const HINTS = {
  question: {
    title: 'Which sound does the room hear?',
    text: `${WHAT_IS_MISSING} - turn on your interface's Loopback and choose its input, and the room hears exactly what you hear.`,
    declineText: "Keep the computer's sound",
  },
  silence: {
    title: 'No sound from the shared screen',
    text: `${WHAT_IS_MISSING}. Turn on your interface's Loopback and add its input, and the room hears exactly what you hear.`,
    declineText: 'Not now',
  },
};

/** What the operator is told about the sound of something that they share. */
export const ShareSoundHint = () => {
  const { shown, close } = useSourceDialogs().shareSound;
  const { openSourceDialog } = useSourceDialogs().actions;
  const { cancelRelink } = useCapture().actions;
  const [forGood, setForGood] = useState(false);
  const hint = useStore(shown, (kind) => kind);
  const answer = () => {
    close({ forGood });
    setForGood(false);
  };
  return (
    <AppModal
      open={hint !== null}
      {...HINTS[hint ?? 'silence']}
      acceptText="Choose audio input"
      dontShowAgain={{ label: "Don't show this again", checked: forGood, onChange: setForGood }}
      onConfirm={() => {
        answer();
        // It takes the place of a camera's picker, whose choice would fill the place of a lost camera.
        cancelRelink();
        openSourceDialog('audio-source');
      }}
      onCancel={answer}
    />
  );
};
