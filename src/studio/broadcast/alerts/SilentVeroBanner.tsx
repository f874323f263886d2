/*
 * Draws up to two notices from separate fields of the studio's state, one for silence on Vero and
 * one for a voice that nobody hears. Either can show without the other.
 */
import { VolumeX } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { useStudio } from '../../runtime';
import { silenceTitle } from '../../sound';
import { UnheardHint } from './UnheardHint';

export const SilentVeroBanner = ({ onOpenMixer }: { onOpenMixer: () => void }) => {
  const warning = useStudio((state) => state.silentVeroWarning);
  // Channel and reason together make the hint's key, so a change of either mounts a new notice.
  const unheard = useStudio((state) => state.speakingWhileMutedHint);
  return (
    <>
      {warning && (
        <Notice
          icon={VolumeX}
          tally="alert"
          title={silenceTitle(warning)}
          text={warning.source ? `${warning.detail} (source: ${warning.source})` : warning.detail}
        >
          <Button onClick={onOpenMixer}>Open Mixer</Button>
        </Notice>
      )}
      {unheard && (
        <UnheardHint key={`${unheard.channel} ${unheard.because}`} voice={unheard} onOpenMixer={onOpenMixer} />
      )}
    </>
  );
};
