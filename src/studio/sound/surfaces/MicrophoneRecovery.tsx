/*
 * Decides from the stored channel record whether the microphone counts as lost, and if so shows a
 * dialog to recover it. The stored device list and selection feed the pick list, while the pick,
 * the refusal and the busy flag are local state. Picking alone changes nothing in the mixer; a
 * footer button does, either by muting the channel or by passing the pick to `replaceMicrophone`,
 * whose answer becomes the alert text.
 */
import { Mic, MicOff } from 'lucide-react';
import { useState } from 'react';
import { Button, EmptyState, PageSection, PickList, SurfacePage } from '../../../ui';
import { useStudio } from '../../runtime';
import { MICROPHONE_CHANNEL as MIC, type StudioAudioChannel } from '../channels';
import { useSound } from '../createSound';

const NONE = 'none';

/**
 * An absent channel is not lost, and neither is one whose `connected` is undefined: it takes an
 * explicit false or an error.
 */
export const isMicrophoneLost = (channel: StudioAudioChannel | undefined): boolean =>
  channel !== undefined && (channel.connected === false || Boolean(channel.error));

/** Offers the choices for a lost microphone: another one, the same one again, or none. */
export const MicrophoneRecovery = () => {
  const { updateChannel, replaceMicrophone } = useSound().actions;
  const channel = useStudio((state) => state.channels[MIC]);
  const microphones = useStudio((state) => state.microphones);
  const selected = useStudio((state) => state.selectedMicrophoneId);
  // The stored selection is just the starting value; a later change of it does not move the pick.
  const [choice, setChoice] = useState(selected || NONE);
  const [refusal, setRefusal] = useState('');
  const [isOpening, setOpening] = useState(false);

  // Stands below the hooks, since React needs the same hooks in the same order on each render.
  if (!isMicrophoneLost(channel))
    return (
      <EmptyState
        icon={Mic}
        title="No disconnected microphone"
        text="All configured microphone channels are currently available."
      />
    );

  const keepMuted = () => {
    setChoice(NONE);
    updateChannel(MIC, { muted: true });
  };
  const replace = async () => {
    setRefusal('');
    setOpening(true);
    setRefusal(await replaceMicrophone(choice));
    setOpening(false);
  };
  const picks = microphones.map(({ deviceId, label }) => ({
    id: deviceId,
    icon: Mic,
    name: label || 'Microphone',
    more: deviceId === selected ? 'Selected' : 'Available',
  }));
  // The pick can outlive its device. If that one leaves the list, or "No input" is picked, the
  // main button is disabled.
  const isListed = microphones.some(({ deviceId }) => deviceId === choice);

  return (
    <>
      <SurfacePage>
        <PageSection title="Microphone disconnected">
          <p>{channel?.error || 'Microphone input is unavailable'}</p>
          <p className="note">This channel is silent; all others are still heard. Choose another microphone.</p>
        </PageSection>
        <PageSection title="Replacement device">
          <PickList
            label="Replacement device"
            picks={[...picks, { id: NONE, icon: MicOff, name: 'No input', more: 'Keep channel muted' }]}
            picked={choice}
            onPick={setChoice}
          />
        </PageSection>
      </SurfacePage>
      <footer className="dialog__foot">
        <p className="mixer-alert grow" role="alert">
          {refusal}
        </p>
        <Button onClick={keepMuted}>Keep muted</Button>
        <Button kind="main" isBusy={isOpening} disabled={!isListed} onClick={replace}>
          Use replacement
        </Button>
      </footer>
    </>
  );
};
