import { Chip, Clock } from '../../../ui';
import { useProgram } from '../../program';
import { isContributing, isOnAir, useStore, useStudio } from '../../runtime';
import { ShowTime } from '../rundown/ShowTime';

/** Read aloud when the show begins or ends, and for each scene that comes on air. It is always in the page. */
export const AirAnnouncement = () => {
  const isShown = useStudio(isOnAir);
  const sceneId = useStore(useProgram().onAir, (now) => now.sceneId);
  const name = useStudio(({ scenes }) => scenes.find(({ id }) => id === sceneId)?.name);
  return (
    <span className="hidden-text" role="status">
      {isShown ? `On air${name ? `: ${name}` : ''}` : 'Off air'}
    </span>
  );
};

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
      <span role="timer" aria-label="Vero duration">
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
