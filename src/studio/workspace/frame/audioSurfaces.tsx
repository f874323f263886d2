/*
 * Connects the mixer's components to the Studio's dialogs, surfaces and sound actions, for the
 * dock, for the tool over the workspace and for the full mixer. Removing an input takes two steps,
 * kept in one shared hook: the X stores which input is meant, and the answer to the question
 * deletes it or forgets it.
 */
import { useState } from 'react';
import { AppModal, SurfaceControls } from '../../../ui';
import { useStudioUi } from '../../selection';
import { AudioMixerPanel, AudioMixerToolbar, FullMixer, useSound } from '../../sound';
import { removalQuestion, useSourceDialogs } from '../../sources';

export const AudioToolbar = () => {
  const { openSourceDialog } = useSourceDialogs().actions;
  const { openSurface } = useStudioUi();
  return (
    <AudioMixerToolbar
      onAddAudioInput={() => openSourceDialog('audio-source')}
      onOpenFullMixer={() => openSurface('operations-audio-mixer')}
    />
  );
};

/** The X of an input asks the same question in the mixer as in Sources. */
const useInputRemoval = () => {
  const { deleteAudioChannel } = useSound().actions;
  // The input that the open question is about; undefined means that no question is open. The
  // setter itself is handed out as the mixer's callback, so it has to be called with both the key
  // and the title.
  const [asked, onRemoveInput] = useState<{ key: string; title: string }>();
  const close = () => onRemoveInput(undefined);
  const remove = () => {
    // Closing first does no harm: it only schedules the next state, and `asked` in this render
    // still holds the input for the deletion below.
    close();
    if (asked) deleteAudioChannel(asked.key);
  };
  const question = asked && (
    <AppModal
      open
      {...removalQuestion([{ name: asked.title, remove }])}
      acceptText="Delete"
      declineText="Cancel"
      onConfirm={remove}
      onCancel={close}
    />
  );
  // A caller has to render `question` as well. With the callback alone, the X would store an
  // input, but nobody could confirm its removal.
  return { onRemoveInput, question };
};

/** The panel in the dock. */
export const MixerPanel = () => {
  const { openSurface } = useStudioUi();
  const { onRemoveInput, question } = useInputRemoval();
  return (
    <>
      <AudioMixerPanel onRemoveInput={onRemoveInput} onOpenGuestRoom={() => openSurface('extended-guest-room')} />
      {question}
    </>
  );
};

/** The same panel as a tool over the workspace. */
export const AudioPanel = () => (
  <>
    <SurfaceControls>
      <AudioToolbar />
    </SurfaceControls>
    <MixerPanel />
  </>
);

export const FullMixerSurface = () => {
  const { openSourceDialog } = useSourceDialogs().actions;
  const { openSurface } = useStudioUi();
  const { onRemoveInput, question } = useInputRemoval();
  return (
    <>
      <FullMixer
        onAddAudioInput={() => openSourceDialog('audio-source')}
        onRemoveInput={onRemoveInput}
        onOpenGuestRoom={() => openSurface('extended-guest-room')}
      />
      {question}
    </>
  );
};
