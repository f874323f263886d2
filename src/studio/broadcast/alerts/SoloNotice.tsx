/*
 * Tells the operator about a solo in two stages: while it is on, whom viewers hear, and
 * afterwards, which channels it has left muted. Both notices are worked out from the channels in
 * the studio's state, and their buttons change those channels through the sound actions.
 */
import { Headphones, MicOff } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isAtWork, useOpenMatters, useStudio } from '../../runtime';
import { type ChannelMap, channelTitle, listClosedBySolo, soloedChannelOf, useSound } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

const NAMES = new Intl.ListFormat('en-GB');

/**
 * A channel without an entry or a label goes by its own name.
 */
const titleOf = (channels: ChannelMap, name: string): string => channelTitle(channels[name]?.label ?? name);

/** A solo silences everybody else on air, too, which is easily forgotten after listening to one source. */
const SoloOn = () => {
  const channels = useStudio((state) => state.channels);
  const isWorking = useStudio(isAtWork);
  const { letBeHeard } = useSound().actions;
  const isOnlyRecorded = useIsOnlyRecorded();
  // Outside work, a solo counts as none, and the list of matters below stays empty.
  const soloed = isWorking ? soloedChannelOf(channels) : undefined;
  const { open, close } = useOpenMatters('solo', soloed ? [soloed] : []);
  return open.map((channel) => (
    <Notice
      key={channel}
      icon={Headphones}
      tally="alert"
      title={`${isOnlyRecorded ? 'Your recording has only the sound of' : 'Viewers hear only'} “${titleOf(channels, channel)}”`}
      text="Its solo is on. Everybody else is silent until you clear it."
      onDismiss={close}
    >
      <Button onClick={() => letBeHeard({ channel, because: 'solo' })}>Clear solo</Button>
    </Notice>
  ));
};

/** A solo that ends by itself opens no microphone. */
const SoloOver = () => {
  const channels = useStudio((state) => state.channels);
  const { updateChannel } = useSound().actions;
  const muted = listClosedBySolo(channels);
  // Each muted channel is a matter of its own. One open matter is enough for the notice, but its
  // names and its button take the whole `muted` list.
  const { open, close } = useOpenMatters('solo-over', muted);
  if (open.length === 0) return null;
  const names = NAMES.format(muted.map((name) => titleOf(channels, name)));
  const unmute = () => {
    for (const name of muted) updateChannel(name, { muted: false });
  };
  return (
    <Notice
      icon={MicOff}
      tally="alert"
      title={`Solo is over. ${names} ${muted.length === 1 ? 'is' : 'are'} muted`}
      text={`${muted.length === 1 ? 'It was' : 'They were'} on before the solo.`}
      onDismiss={close}
    >
      <Button onClick={unmute}>{muted.length === 1 ? 'Unmute' : 'Unmute them'}</Button>
    </Notice>
  );
};

/**
 * Each half has its own matter id, so closing one notice does not close the other.
 */
export const SoloNotice = () => (
  <>
    <SoloOn />
    <SoloOver />
  </>
);
