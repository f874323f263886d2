import { Chip, Clock, ElapsedClock } from '../../../ui';
import { isContributing, isOnAir, useStudio } from '../../runtime';

/** One lamp, read as VERO 00:12:04 while live. */
export const AirStatus = () => {
  const isVero = useStudio((state) => state.isVero);
  const startedAt = useStudio((state) => state.veroStartedAt);
  const isJoined = useStudio(isContributing);
  const isSending = useStudio(({ contributorSession }) => contributorSession.phase === 'vero');
  const isShown = useStudio(isOnAir);
  const isOnline = useStudio((state) => state.networkHealth.online);

  if (isVero)
    return (
      <span role="status" aria-label="Vero duration">
        <Chip size="l" isLit tally="air">
          VERO
          <Clock>
            <ElapsedClock since={startedAt} />
          </Clock>
        </Chip>
      </span>
    );
  if (isSending)
    return (
      // Red only while the host shows the picture.
      <Chip size="l" {...(isShown && { isLit: true, tally: 'air' })}>
        VERO
      </Chip>
    );
  if (isJoined) return <Chip size="l">CONNECTING</Chip>;
  return (
    <Chip size="l" tally={isOnline ? undefined : 'alert'}>
      {isOnline ? 'READY' : 'OFFLINE'}
    </Chip>
  );
};
