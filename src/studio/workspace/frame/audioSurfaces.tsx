import { SurfaceControls } from '../../../ui';
import { useStudioUi } from '../../selection';
import { AudioMixerPanel, AudioMixerToolbar, FullMixer } from '../../sound';
import { useSourceDialogs } from '../../sources';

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

/** The panel in the dock. */
export const MixerPanel = () => {
  const { openSurface } = useStudioUi();
  return <AudioMixerPanel onOpenGuestRoom={() => openSurface('extended-guest-room')} />;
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
  return (
    <FullMixer
      onAddAudioInput={() => openSourceDialog('audio-source')}
      onOpenGuestRoom={() => openSurface('extended-guest-room')}
    />
  );
};
