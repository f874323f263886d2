import { useState } from 'react';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useCapture } from '../../capture';
import { useSourceDialogs } from '../createSourceDialogs';

const HEARD_BY_VIEWERS =
  'Viewers hear what this computer plays, but not a DAW that plays straight to your audio interface. ' +
  "To add it, turn on the interface's Loopback and choose its input.";
const HINTS = {
  question: {
    title: 'Which sound do viewers hear?',
    text: HEARD_BY_VIEWERS,
    declineText: 'Keep computer sound',
  },
  silence: {
    title: 'No sound from the shared screen',
    text: HEARD_BY_VIEWERS,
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
