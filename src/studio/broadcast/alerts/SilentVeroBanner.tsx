import { MicOff, VolumeX } from 'lucide-react';
import { useState } from 'react';
import { Button, Notice } from '../../../ui';
import { useStudio } from '../../runtime';
import { silenceTitle } from '../../sound';

/** Once closed it stays so while the operator speaks on; it is made anew for the next time. */
const MutedHint = ({ onUnmute }: { onUnmute: () => void }) => {
  const [isClosed, setClosed] = useState(false);
  if (isClosed) return null;
  return (
    <Notice icon={MicOff} title="You're muted" text="Did you want to talk? Click to unmute.">
      <Button onClick={onUnmute}>Unmute</Button>
      <Button kind="quiet" onClick={() => setClosed(true)}>
        Close
      </Button>
    </Notice>
  );
};

type SilentVeroBannerProps = { onOpenMixer: () => void; onUnmute: () => void };

export const SilentVeroBanner = ({ onOpenMixer, onUnmute }: SilentVeroBannerProps) => {
  const warning = useStudio((state) => state.silentVeroWarning);
  const isSpeakingWhileMuted = useStudio((state) => state.speakingWhileMutedHint);
  return (
    <>
      {warning && (
        <Notice
          isUrgent
          icon={VolumeX}
          tally="alert"
          title={silenceTitle(warning)}
          text={warning.source ? `${warning.detail} (source: ${warning.source})` : warning.detail}
        >
          <Button onClick={onOpenMixer}>Open Mixer</Button>
        </Notice>
      )}
      {isSpeakingWhileMuted && <MutedHint onUnmute={onUnmute} />}
    </>
  );
};
