import { Plus, Route, SlidersVertical } from 'lucide-react';
import { Button, IconButton, SurfaceControls } from '../../../ui';
import { useStudio } from '../../runtime';
import { MICROPHONE_CHANNEL } from '../channels';
import { listenersOf } from '../guard/unheardVoice';
import { CanonicalAudioMixer } from './CanonicalAudioMixer';
import { selectedChannelStore } from './ChannelStrip';
import { MonitorOutput } from './MonitorControl';
import { useCanonicalMixer, useMixerController, useMonitoring } from './useCanonicalMixer';

/** The current problem and the operator's output. They are in a bar, so that no strip moves when they change. */
const MixerStatus = () => {
  const monitoring = useMonitoring();
  const isMutedOnAir = useStudio(
    (state) => listenersOf(state) === 'audience' && state.channels[MICROPHONE_CHANNEL]?.muted === true,
  );
  const alert = isMutedOnAir ? 'Your microphone is muted. Nobody hears you.' : monitoring.error;
  return (
    <>
      <span className="mixer-alert grow cut" role="alert" title={alert}>
        {alert}
      </span>
      <MonitorOutput monitoring={monitoring} controller={useMixerController()} />
    </>
  );
};

/** `onOpenGuestRoom` opens the page that shows all guests. */
type GuestRoom = { onOpenGuestRoom?: (() => void) | undefined };

export const AudioMixerPanel = ({ onOpenGuestRoom }: GuestRoom) => (
  <CanonicalAudioMixer {...useCanonicalMixer()} density="workspace" onOpenGuestRoom={onOpenGuestRoom} />
);

/** Opens the routing of the current channel. */
const useRouting = () => {
  const { openRouting } = useMixerController();
  return () => openRouting(selectedChannelStore.getState() ?? '');
};

type ToolbarProps = { onAddAudioInput: () => void; onOpenFullMixer: () => void };

export const AudioMixerToolbar = ({ onAddAudioInput, onOpenFullMixer }: ToolbarProps) => (
  <>
    <MixerStatus />
    <IconButton icon={Plus} label="Add input" onClick={onAddAudioInput} />
    <IconButton icon={Route} label="Routing" onClick={useRouting()} />
    <IconButton icon={SlidersVertical} label="Full mixer" onClick={onOpenFullMixer} />
  </>
);

/** The full mixer. It fills its window. */
export const FullMixer = ({ onAddAudioInput, onOpenGuestRoom }: GuestRoom & { onAddAudioInput: () => void }) => (
  <>
    <SurfaceControls>
      <MixerStatus />
      <Button icon={Plus} onClick={onAddAudioInput}>
        Add input
      </Button>
      <Button icon={Route} onClick={useRouting()}>
        Routing
      </Button>
    </SurfaceControls>
    <CanonicalAudioMixer {...useCanonicalMixer()} density="full" onOpenGuestRoom={onOpenGuestRoom} />
  </>
);
