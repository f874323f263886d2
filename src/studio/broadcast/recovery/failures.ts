import type { LossCode, TerminalBroadcastFailure } from '../../runtime';

const TERMINAL_REASONS = {
  'server-finished': 'The broadcast was closed because the connection fell behind or became unstable.',
  'server-failed': 'The streaming server reported that the broadcast failed.',
  'socket-lost': 'The connection to the streaming server was lost and did not come back.',
  'destination-lost': 'None of your destinations could be reached.',
  stall: 'The picture stopped on this computer.',
  'heartbeat-lost': 'The application stopped responding while broadcasting.',
};

export type BroadcastFailure = {
  kind: keyof typeof TERMINAL_REASONS;
  stage: 'media-server' | 'rtmp' | 'renderer' | 'recovery';
  /** For the log and the report. The operator reads `TERMINAL_REASONS`. */
  message: string;
};

export const buildTerminalFailure = (
  { kind, stage, message }: BroadcastFailure,
  {
    ended,
    reasons,
    ...given
  }: Pick<TerminalBroadcastFailure, 'attempts' | 'maxAttempts' | 'destinations'> & {
    /** Which show, and when: the dialog may stand there until the next day, with "Restart Broadcast". */
    ended: string;
    /** What the destinations have said, one a line. */
    reasons: string;
  },
): TerminalBroadcastFailure => ({
  title: 'Broadcast Ended Unexpectedly',
  userReason: [`${ended} ${TERMINAL_REASONS[kind]}`, reasons].filter(Boolean).join('\n\n'),
  technicalReason: `${kind}: ${message}`,
  stage,
  ...given,
});

export const reasonCodeOf = (kind: BroadcastFailure['kind']): LossCode => {
  if (kind === 'socket-lost') return 'INGEST_CONNECTION_LOST';
  return kind === 'destination-lost' ? 'DESTINATION_FAILURE' : 'MEDIA_SERVER_FAILURE';
};
