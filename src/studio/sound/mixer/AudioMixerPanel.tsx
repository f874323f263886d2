import { Plus, Route, SlidersVertical } from 'lucide-react';
import { Button, IconButton, SurfaceControls } from '../../../ui';
import { CanonicalAudioMixer, type DeskActions } from './CanonicalAudioMixer';
import { selectedChannelStore } from './ChannelStrip';
import { MonitorOutput } from './MonitorControl';
import { SoundAlert } from './SoundAlert';
import { useCanonicalMixer, useMixerController, useMonitoring } from './useCanonicalMixer';

/** What is wrong with the sound, and the operator's output. They are in a bar, so that no strip moves when they change. */
const MixerStatus = () => (
  <>
    <SoundAlert />
    <MonitorOutput monitoring={useMonitoring()} controller={useMixerController()} />
  </>
);

export const AudioMixerPanel = (actions: DeskActions) => (
  <CanonicalAudioMixer {...useCanonicalMixer()} {...actions} density="workspace" />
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
export const FullMixer = ({ onAddAudioInput, ...actions }: DeskActions & { onAddAudioInput: () => void }) => (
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
    <CanonicalAudioMixer {...useCanonicalMixer()} {...actions} density="full" />
  </>
);
