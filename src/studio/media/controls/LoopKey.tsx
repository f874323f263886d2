import { Repeat } from 'lucide-react';
import { IconButton } from '../../../ui';
import { type MediaSource, normalizeMediaPlaybackSettings } from '../../composition';
import { useMedia } from '../createMedia';
import { isLooping } from '../transport/playback';

export const LoopKey = ({ source: { id, settings } }: { source: MediaSource }) => {
  const { updateMediaSourceSettings } = useMedia().actions;
  const playback = normalizeMediaPlaybackSettings(settings);
  const isOn = isLooping(playback);
  // The setting "At the end of the media: Loop" loops, too, so it has to change when Loop is switched off.
  const atEnd = isOn && playback.onEnd === 'loop' ? { onEnd: 'hold' as const } : {};
  return (
    <IconButton
      icon={Repeat}
      label="Loop"
      data-tip={`Loop is ${isOn ? 'on' : 'off'}`}
      isOn={isOn}
      onClick={() => updateMediaSourceSettings(id, { loop: !isOn, ...atEnd })}
    />
  );
};
