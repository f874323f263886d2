/*
 * Asks in a modal whether the operator wants to add an audio input when a shared screen is silent.
 * The silentShare state opens it, and either answer closes it and passes on the checkbox.
 * Accepting then leads to the audio source dialog.
 */
import { useState } from 'react';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useSourceDialogs } from '../createSourceDialogs';

const TEXT =
  'The share brings what Windows plays. Music from a DAW on ASIO (Cubase, Ableton, FL Studio) goes straight to the ' +
  "audio interface and is not in it. Turn on your interface's Loopback and add its input, and the room hears exactly " +
  'what you hear.';

export const SilentShareNotice = () => {
  const { isShown, close } = useSourceDialogs().silentShare;
  const { openSourceDialog } = useSourceDialogs().actions;
  const [forGood, setForGood] = useState(false);
  return (
    <AppModal
      open={useStore(isShown, (shown) => shown)}
      title="No sound from the shared screen"
      text={TEXT}
      acceptText="Choose audio input"
      declineText="Not now"
      dontShowAgain={{ label: "Don't show this again", checked: forGood, onChange: setForGood }}
      onConfirm={() => {
        // The tick counts here too, so accepting with the box ticked also hides later notices.
        close({ forGood });
        openSourceDialog('audio-source');
      }}
      onCancel={() => close({ forGood })}
    />
  );
};
