import { useStudio } from '../../runtime';
import { SourceVolumeControl, useSound, wantedMute } from '../../sound';

/** The fader of a row's channel, if the mixer has one. */
export const RowVolume = ({ title, channel }: { title: string; channel: string }) => {
  const strip = useStudio(({ channels }) => channels[channel]);
  const { updateChannel } = useSound().actions;
  if (!strip) return null;
  return (
    <SourceVolumeControl
      title={title}
      channelKey={channel}
      gain={strip.gain}
      muted={wantedMute(strip)}
      isOverruled={strip.mutedWithoutSolo !== undefined}
      onGain={(gain) => updateChannel(channel, { gain })}
      onMute={(muted) => updateChannel(channel, { muted })}
    />
  );
};
