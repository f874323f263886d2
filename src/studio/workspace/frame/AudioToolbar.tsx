import { useStudioActions } from '../../runtime';
import { AudioMixerToolbar, FullMixer } from '../../sound';
import { useStudioUi, useStudioUiState } from './workspaceUi';

export const AudioToolbar = () => {
  const { openSourceDialog } = useStudioActions();
  const { setMixerOpen } = useStudioUi();
  return (
    <AudioMixerToolbar
      onAddAudioInput={() => openSourceDialog('audio-source')}
      onOpenFullMixer={() => setMixerOpen(true)}
    />
  );
};

/** Outside the Audio panel: the warning of a silent broadcast opens it also while that panel is hidden. */
export const FullMixerHost = () => {
  const { openSourceDialog } = useStudioActions();
  const { setMixerOpen } = useStudioUi();
  const isMixerOpen = useStudioUiState(({ mixerOpen }) => mixerOpen);
  return (
    isMixerOpen && (
      <FullMixer onAddAudioInput={() => openSourceDialog('audio-source')} onClose={() => setMixerOpen(false)} />
    )
  );
};
