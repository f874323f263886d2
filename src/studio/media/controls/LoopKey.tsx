import { Repeat } from 'lucide-react';
import { IconButton } from '../../../ui';
import type { MediaSource } from '../../composition';
import { useMedia } from '../createMedia';

export const LoopKey = ({ source: { id, settings } }: { source: MediaSource }) => {
  const { updateMediaSourceSettings } = useMedia().actions;
  const isLooping = settings?.loop === true;
  return (
    <IconButton
      icon={Repeat}
      label="Loop"
      data-tip={`Loop is ${isLooping ? 'on' : 'off'}`}
      isOn={isLooping}
      onClick={() => updateMediaSourceSettings(id, { loop: !isLooping })}
    />
  );
};
