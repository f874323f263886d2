/*
 * Shows a notice for each sound that is missed, and keeps track of the one that the operator is
 * reading. A notice reports its matter upwards while it has attention. The parent keeps it in
 * `read`, passes it to `attendMissed`, and lets `noticedOf` choose the notices with it.
 */
import { MicOff, VolumeX } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, Notice, useAttention } from '../../../ui';
import { closedOf, useNotices, useStore, useStudio } from '../../runtime';
import { MISSED, missedWords, noticedOf, useSound, type Watched } from '../../sound';

type Props = { onOpenMixer: () => void };

type NoticeProps = Props & {
  missed: Watched;
  /** Gets the matter when the operator begins to read the notice, and an empty text afterwards. */
  onRead: (matter: string) => void;
};

const MissedNotice = ({ missed, onRead, onOpenMixer }: NoticeProps) => {
  const { hearing, actions } = useSound();
  const { closeMatters } = useNotices().actions;
  const state = useStudio((whole) => whole);
  const { isAttended, handlers } = useAttention();
  const { matter } = missed;
  // The cleanup empties `read` when attention ends, and also when the notice goes away while it is
  // being read. `onRead` must stay the same function between renders, as `setRead` does, or each
  // render would clear and set it again.
  useEffect(() => {
    if (!isAttended) return;
    onRead(matter);
    return () => onRead('');
  }, [isAttended, onRead, matter]);
  // `key` is the label of the button. It is taken out because React would treat a spread `key` as
  // its own.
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

/** Somebody or something should be heard and is not. */
export const MissedNotices = ({ onOpenMixer }: Props) => {
  const { attendMissed } = useSound();
  const missed = useStudio((state) => state.missed);
  const closed = useStudio(({ closedMatters }) => closedOf(closedMatters, MISSED));
  const [read, setRead] = useState('');
  // What `attendMissed` returns becomes the cleanup, so it runs before the next matter is
  // attended.
  useEffect(() => (read ? attendMissed(read) : undefined), [read, attendMissed]);
  return noticedOf(missed, closed, read).map((one) => (
    <MissedNotice key={one.matter} missed={one} onRead={setRead} onOpenMixer={onOpenMixer} />
  ));
};
