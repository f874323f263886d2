import { useStudioActions } from '../../runtime';
import { AudioMixerToolbar, FullMixer } from '../../sound';
import { useStudioUi, useStudioUiState } from './workspaceUi';

export const AudioToolbar = () => {
  const { openSourceDialog } = useStudioActions();
  const { setMixerOpen } = useStudioUi();
  const isMixerOpen = useStudioUiState(({ mixerOpen }) => mixerOpen);
  const addInput = () => openSourceDialog('audio-source');
  return (
    <>
      <AudioMixerToolbar onAddAudioInput={addInput} onOpenFullMixer={() => setMixerOpen(true)} />
      {isMixerOpen && <FullMixer onAddAudioInput={addInput} onClose={() => setMixerOpen(false)} />}
    </>
  );
};
