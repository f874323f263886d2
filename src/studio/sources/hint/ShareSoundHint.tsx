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

/** Hints about the sound of a shared screen. */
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
        // The audio dialog replaces a camera picker that may be open for a lost camera.
        cancelRelink();
        openSourceDialog('audio-source');
      }}
      onCancel={answer}
    />
  );
};
