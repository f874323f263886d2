import { Chip, Clock, ElapsedClock } from '../../../ui';
import { useStudio } from '../../runtime';

/** One lamp, read as VERO 00:12:04 while live. */
export const AirStatus = () => {
  const isVero = useStudio((state) => state.isVero);
  const startedAt = useStudio((state) => state.veroStartedAt);
  const phase = useStudio((state) => state.contributorSession.phase);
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
  if (phase === 'vero')
    return (
      <Chip size="l" isLit tally="air">
        VERO
      </Chip>
    );
  if (phase !== 'idle') return <Chip size="l">CONNECTING</Chip>;
  return (
    <Chip size="l" tally={isOnline ? undefined : 'alert'}>
      {isOnline ? 'READY' : 'OFFLINE'}
    </Chip>
  );
};
