import { Chip, Clock } from '../../../ui';
import { useProgram } from '../../program';
import { phaseOf } from '../../recording';
import { isCanvasOnVero, isContributing, isOnAir, useStore, useStudio } from '../../runtime';
import { isSilent, MICROPHONE_CHANNEL } from '../../sound';
import { ShowTime } from '../rundown/ShowTime';

/** Read aloud whenever its text changes. It is always in the page, or screen readers would miss the first one. */
const Announced = ({ text }: { text: string }) => (
  <span className="hidden-text" role="status">
    {text}
  </span>
);

/** Tells somebody who does not see the desk what is on air, and what a key of the show has changed. */
export const Announcements = () => {
  const isShown = useStudio(isOnAir);
  const takenId = useStore(useProgram().onAir, (now) => now.sceneId);
  const previewedId = useStudio((state) => (isCanvasOnVero(state) ? undefined : state.activeScene));
  const scenes = useStudio((state) => state.scenes);
  const isMuted = useStudio(({ channels }) => isSilent(channels, MICROPHONE_CHANNEL));
  // Not while it starts: what is said before the first picture would be lost.
  const isRecording = useStudio((state) => phaseOf(state) === 'recording');
  const named = (monitor: string, sceneId: string | null | undefined) => {
    const name = scenes.find(({ id }) => id === sceneId)?.name;
    return name ? [`${monitor}: ${name}`] : [];
  };
  // One text for both monitors: "Auto" changes both at once, and would otherwise say each scene twice.
  const onMonitors =
    takenId === previewedId
      ? named('Preview and Vero', takenId)
      : [...named('Preview', previewedId), ...named('Vero', takenId)];
  return (
    <>
      <Announced text={isShown ? 'On air' : 'Off air'} />
      <Announced text={onMonitors.join(', ')} />
      <Announced text={isMuted ? 'Microphone muted' : 'Microphone on'} />
      <Announced text={isRecording ? 'Recording' : ''} />
    </>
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
