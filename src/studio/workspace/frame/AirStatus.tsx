import { Chip, Clock } from '../../../ui';
import { isContributing, isOnAir, useStudio } from '../../runtime';
import { ShowTime } from '../rundown/ShowTime';

/** The state on air, such as "VERO 00:12:04". */
export const AirStatus = () => {
  const isVero = useStudio((state) => state.isVero);
  const isJoined = useStudio(isContributing);
  const isSending = useStudio(({ contributorSession }) => contributorSession.phase === 'vero');
  const isShown = useStudio(isOnAir);
  const isComingBack = useStudio((state) => state.recoveryBanner?.phase === 'recovering');
  const isOnline = useStudio((state) => state.networkHealth.online);

  if (isVero)
    return (
      <span role="status" aria-label="Vero duration">
        <Chip size="l" isLit tally="air">
          VERO
          <Clock>
            <ShowTime />
          </Clock>
        </Chip>
      </span>
    );
  if (isSending)
    return (
      // Red only while the host shows this picture.
      <Chip size="l" {...(isShown && { isLit: true, tally: 'air' })}>
        VERO
      </Chip>
    );
  if (isComingBack)
    return (
      <Chip size="l" tally="alert">
        RESTARTING
      </Chip>
    );
  if (isJoined) return <Chip size="l">CONNECTING</Chip>;
  return (
    <Chip size="l" tally={isOnline ? undefined : 'alert'}>
      {isOnline ? 'READY' : 'OFFLINE'}
    </Chip>
  );
};
