import './mixer.css';
import { Volume2, VolumeX } from 'lucide-react';
import { Button } from '../../../ui';
import { isInAnothersShow, useStudio } from '../../runtime';
import { MASTER_CHANNEL } from '../channels';
import { useSound } from '../createSound';

export const VeroMuteButton = () => {
  const isMuted = useStudio((state) => state.channels[MASTER_CHANNEL]?.muted === true);
  // In another person's show, the host mutes this Studio. If the Master is still muted from before, the button stays,
  // since nothing else shows why nobody hears you.
  const isHidden = useStudio(isInAnothersShow) && !isMuted;
  const { updateChannel } = useSound().actions;
  if (isHidden) return null;
  const label = isMuted ? 'Unmute Vero audio' : 'Mute Vero audio';
  return (
    <Button
      kind="quiet"
      className="vero-mute"
      icon={isMuted ? VolumeX : Volume2}
      aria-label={label}
      data-tip={label}
      data-lit={isMuted || undefined}
      data-press-once
      onClick={() => updateChannel(MASTER_CHANNEL, { muted: !isMuted })}
    >
      <span>{isMuted ? 'Unmute Vero' : 'Mute Vero'}</span>
    </Button>
  );
};
