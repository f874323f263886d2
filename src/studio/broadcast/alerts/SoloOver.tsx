/*
 * Names the channels that a finished solo has left muted and offers to unmute them all at once.
 * The list is worked out anew from the studio's channels.
 */
import { MicOff } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { useOpenMatters, useStudio } from '../../runtime';
import { channelTitle, listClosedBySolo, useSound } from '../../sound';

const NAMES = new Intl.ListFormat('en-GB');

/** A solo that ends by itself opens no microphone. */
export const SoloOver = () => {
  const channels = useStudio((state) => state.channels);
  const { updateChannel } = useSound().actions;
  const muted = listClosedBySolo(channels);
  // The channel names are the matters. One still open keeps the notice up, while title and button
  // cover all of `muted`, closed matters included.
  const { open, close } = useOpenMatters('solo-over', muted);
  if (open.length === 0) return null;
  const names = NAMES.format(muted.map((name) => channelTitle(channels[name]?.label ?? name)));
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
