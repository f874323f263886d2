/*
 * Turns the recovery banner, the last failure and the on-air flag into the title, text, progress
 * and facts of a recovery view. `storyOf` picks one of three stories, and `recoveryView` adds the
 * attempts and the state of the local recording.
 */
import type { StudioState } from '../../runtime';

type Given = Pick<StudioState, 'recoveryBanner' | 'veroFailure' | 'isVero' | 'isRecordingLocal'>;

const PLACES = 'Sources, mixer, layout and destination settings stay ready.';

/**
 * The order matters: a running recovery outranks `isVero`, and `isVero` outranks an earlier
 * failure, so a broadcast that is back is not called interrupted.
 */
const storyOf = ({ recoveryBanner, veroFailure, isVero }: Given) => {
  if (recoveryBanner?.phase === 'recovering')
    return {
      output: 'Restarting',
      title: 'Starting a fresh broadcast session',
      text: `Studio stopped the failed output and is starting a fresh broadcast session automatically. ${PLACES}`,
    };
  if (isVero)
    return {
      output: recoveryBanner?.phase === 'degraded' ? 'On air, weak' : 'On air',
      title: recoveryBanner ? 'The broadcast is on air' : 'No recovery is needed',
      text: recoveryBanner?.message ?? 'The broadcast is on air.',
    };
  return {
    output: 'Stopped',
    title: veroFailure ? 'Broadcast connection interrupted' : 'No broadcast is running',
    text: 'Studio kept the workspace and destination settings ready for a controlled restart.',
  };
};

/** Describes how an interrupted broadcast is doing. */
export const recoveryView = (given: Given) => {
  const { recoveryBanner, veroFailure, isRecordingLocal } = given;
  const isRecovering = recoveryBanner?.phase === 'recovering';
  const attempt = recoveryBanner?.attempt ?? 0;
  // `||` also replaces a maximum of 0, which would break the division below. Attempt 2 without a
  // maximum gives "2 of 3" and about 67 percent.
  const most = recoveryBanner?.maxAttempts || 3;
  const otherwise = veroFailure ? 'Automatic recovery ended' : 'Waiting for recovery status';
  const { output, title, text } = storyOf(given);
  return {
    title,
    text,
    isRecovering,
    percent: Math.min(100, Math.max(0, (attempt / most) * 100)),
    status: attempt > 0 ? `Recovery attempt ${attempt} of ${most}` : otherwise,
    facts: {
      'Broadcast output': output,
      'Studio workspace': 'Preserved',
      'Local recording': isRecordingLocal ? 'Still recording' : 'Not recording',
    },
  };
};
