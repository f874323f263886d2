/*
 * Connects the volume control of a source to the mixer channel with the given key. Gain and mute
 * are read from the Studio state and written back through `updateChannel`, so the control keeps no
 * copy of its own.
 */
import { useStudio } from '../../runtime';
import { isOverruled, SourceVolumeControl, useSound } from '../../sound';

/** The fader of a row's channel, if the mixer has one. */
export const RowVolume = ({ title, channel }: { title: string; channel: string }) => {
  const strip = useStudio(({ channels }) => channels[channel]);
  const isSilenced = useStudio(({ channels }) => isOverruled(channels, channel));
  const { updateChannel } = useSound().actions;
  // A source can name a channel that the mixer does not have.
  if (!strip) return null;
  return (
    <SourceVolumeControl
      title={title}
      channelKey={channel}
      gain={strip.gain}
      muted={strip.muted}
      isOverruled={isSilenced}
      onGain={(gain) => updateChannel(channel, { gain })}
      onMute={(muted) => updateChannel(channel, { muted })}
    />
  );
};
