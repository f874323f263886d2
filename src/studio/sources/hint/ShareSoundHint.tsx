/*
 * Shows a passing notice about the sound of a shared screen while the shareSound state holds a
 * hint kind. That kind picks the title, while the text depends on whether a running share brings
 * its own audio. The notice is left either by dismissing it or by going on to the audio source
 * dialog, and both ways hand the state of the checkbox to close.
 */
import { Volume2 } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '../../../store';
import { Button, Checkbox, PassingNotice } from '../../../ui';
import { useCapture } from '../../capture';
import { useStudio } from '../../runtime';
import { useSourceDialogs } from '../createSourceDialogs';

const ALL_SOUND =
  'Viewers hear what this computer plays, but not a DAW that plays straight to your audio interface. ' +
  "To add it, turn on the interface's Loopback and choose its input.";
const OWN_SOUND =
  'A tab that you share brings only its own sound, a window that of its whole program: of a browser, all tabs. ' +
  'To let viewers hear another program, too, add its sound.';
const TITLES = { question: 'Which sound do viewers hear?', silence: 'No sound from the shared screen' };

const Hint = ({ title }: { title: string }) => {
  const { close } = useSourceDialogs().shareSound;
  const { openSourceDialog } = useSourceDialogs().actions;
  const { cancelRelink } = useCapture().actions;
  const [forGood, setForGood] = useState(false);
  // One share with audio among several is enough to choose OWN_SOUND; with no such share,
  // ALL_SOUND is shown.
  const hasOwnSound = useStudio(({ screenShares }) => screenShares.some(({ hasAudio }) => hasAudio));
  // The share may end while the hint is open.
  const [text] = useState(hasOwnSound ? OWN_SOUND : ALL_SOUND);
  return (
    <PassingNotice icon={Volume2} title={title} text={text} onDismiss={() => close({ forGood })}>
      <Button
        onClick={() => {
          close({ forGood });
          // The audio dialog replaces a camera picker that may be open for a lost camera.
          cancelRelink();
          openSourceDialog('audio-source');
        }}
      >
        Choose audio input
      </Button>
      <Checkbox label="Don't show this again" isChecked={forGood} onChange={setForGood} />
    </PassingNotice>
  );
};

/** Hints about the sound of a shared screen. */
export const ShareSoundHint = () => {
  const hint = useStore(useSourceDialogs().shareSound.shown, (kind) => kind);
  // The key remounts the notice when the kind changes, so the checkbox and the text kept in state
  // start afresh.
  return hint && <Hint key={hint} title={TITLES[hint]} />;
};
