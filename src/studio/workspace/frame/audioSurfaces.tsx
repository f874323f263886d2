import { SurfaceControls } from '../../../ui';
import { useStudioActions } from '../../runtime';
import { AudioMixerPanel, AudioMixerToolbar, FullMixer } from '../../sound';
import { useStudioUi } from './workspaceUi';

export const AudioToolbar = () => {
  const { openSourceDialog } = useStudioActions();
  const { openSurface } = useStudioUi();
  return (
    <AudioMixerToolbar
      onAddAudioInput={() => openSourceDialog('audio-source')}
      onOpenFullMixer={() => openSurface('operations-audio-mixer')}
    />
  );
};

/** The dock's panel, enlarged. */
export const AudioPanel = () => (
  <>
    <SurfaceControls>
      <AudioToolbar />
    </SurfaceControls>
    <AudioMixerPanel />
  </>
);

export const FullMixerSurface = () => {
  const { openSourceDialog } = useStudioActions();
  return <FullMixer onAddAudioInput={() => openSourceDialog('audio-source')} />;
};
