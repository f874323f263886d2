import { MicOff, VolumeX } from 'lucide-react';
import { useEffect } from 'react';
import { Button, Notice, useAttention } from '../../../ui';
import { closedOf, useNotices, useStore, useStudio } from '../../runtime';
import { isTold, MISSED, missedWords, useSound, type Watched } from '../../sound';

type Props = { onOpenMixer: () => void };

const MissedNotice = ({ missed, onOpenMixer }: Props & { missed: Watched }) => {
  const { hearing, attendMissed, actions } = useSound();
  const { closeMatters } = useNotices().actions;
  const state = useStudio((whole) => whole);
  const { isAttended, handlers } = useAttention();
  const { matter } = missed;
  useEffect(() => (isAttended ? attendMissed(matter) : undefined), [isAttended, attendMissed, matter]);
  const { key, ...words } = missedWords(
    missed,
    useStore(hearing, (now) => now),
    state,
  );
  return (
    <Notice
      icon={missed.because === 'stopped' ? VolumeX : MicOff}
      tally="alert"
      {...words}
      {...handlers}
      onDismiss={() => closeMatters(MISSED, [matter])}
    >
      {key ? (
        <Button onClick={() => actions.letBeHeard(missed)}>{key}</Button>
      ) : (
        <Button onClick={onOpenMixer}>Open Mixer</Button>
      )}
    </Notice>
  );
};

/** Somebody or something should be heard and is not: the newest such matter, and the newest source that has stopped. */
export const MissedNotices = ({ onOpenMixer }: Props) => {
  const missed = useStudio((state) => state.missed);
  const closed = useStudio(({ closedMatters }) => closedOf(closedMatters, MISSED));
  const open = missed
    .filter((one) => isTold(one) && !closed.includes(one.matter))
    .toSorted((one, other) => one.since - other.since);
  const shown = [
    open.findLast(({ because }) => because === 'stopped'),
    open.findLast(({ because }) => because !== 'stopped'),
  ];
  return shown.map((one) => one && <MissedNotice key={one.matter} missed={one} onOpenMixer={onOpenMixer} />);
};
