import { createGraceTimers } from '../health/graceTimers';
import type { StudioAccess } from '../studioAccess';
import { createSpeedMonitor } from './speedMonitor';

/** Pictures queue up before FFmpeg when the connection is too slow for them. */
const SLOW_CONNECTION_MS = 1000;
const GRACE_MS = { backpressure: 10_000 };
const TITLE = 'Vero Stream Failed';
const STOPPED = 'The broadcast encoder process stopped unexpectedly.';
const TOO_SLOW =
  'The broadcast pipeline could not deliver media to the encoder fast enough (the connection fell behind).';

type Given = Pick<StudioAccess, 'host' | 'addLog'> & {
  notices: Pick<StudioAccess['notices'], 'showNoticeModal'>;
  onRunning: (isRunning: boolean) => void;
};

/**
 * Watches the stream that FFmpeg sends. It is separate from the broadcast and is not restarted: the operator learns
 * what went wrong, and decides.
 */
export const watchFfmpeg = ({ host, addLog, notices, onRunning }: Given): (() => void) => {
  let judgeSpeed = createSpeedMonitor();
  let timers = createGraceTimers(GRACE_MS);
  /** The operator knows that it was running, so they must learn that it failed. */
  let wasTold = false;

  const stops = [
    host.onState?.(({ phase, running, error = '' }) => {
      onRunning(running || phase === 'starting' || phase === 'recovering');
      if (phase === 'starting') {
        judgeSpeed = createSpeedMonitor();
        timers = createGraceTimers(GRACE_MS);
      }
      if (phase === 'failed') addLog(`[stream] ${error}`);
      if (phase === 'failed' && wasTold) notices.showNoticeModal({ title: TITLE, text: `${STOPPED}\n\n${error}` });
      wasTold = running;
    }),
    host.onMetrics?.(({ frame, time, previewBehindMs = 0 }) => {
      const now = performance.now();
      const isConnectionSlow = previewBehindMs >= SLOW_CONNECTION_MS;
      const event = frame > 0 ? judgeSpeed({ now, time, isConnectionSlow }) : undefined;
      if (event) addLog(`[realtime:event] ${event}`);
      timers.set('backpressure', isConnectionSlow, now);
      if (timers.poll(now).length > 0) addLog(`[stream] ${TOO_SLOW}`);
    }),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };
};
