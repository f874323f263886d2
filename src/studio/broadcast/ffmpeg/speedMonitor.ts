/*
 * Compares the media time that FFmpeg has sent with the clock, and turns lasting differences into
 * log lines. Each sample updates a ten-second average and a running debt, then three timers, and
 * last the level, which decides whether a line is due. This state belongs to one monitor, so a new
 * stream needs a new one.
 */
import { secondsSent } from '../../../../bridge/broadcast/ffmpegStream';

const WARN_SPEED = 0.993;
const CRITICAL_SPEED = 0.975;
const RECOVER_SPEED = 0.998;
/** Shorter changes are normal on any computer. */
const SUSTAIN_MS = 20_000;

const MEASURED_OVER_MS = 10_000;

type Level = 'healthy' | 'debt' | 'warning' | 'critical';
type Sample = { now: number; time: string; isConnectionSlow: boolean };

/** Follows how fast FFmpeg works, and gives a log line when a change lasts. A speed of 1 is real time. */
export const createSpeedMonitor = () => {
  let level: Level = 'healthy';
  let debtSeconds = 0;
  let recent: { now: number; sent: number }[] = [];
  const since: Partial<Record<'slow' | 'critical' | 'recovered', number>> = {};
  const lasts = (name: keyof typeof since, isSo: boolean, now: number): boolean => {
    // One sample that breaks the condition clears the start time, so the 20 seconds must be
    // unbroken.
    since[name] = isSo ? (since[name] ?? now) : undefined;
    return isSo && now - (since[name] ?? now) >= SUSTAIN_MS;
  };

  const measure = (now: number, time: string): number | undefined => {
    const sent = secondsSent({ time });
    const last = recent.at(-1);
    // The first sample only sets the baseline. After that, 0.5 s of clock with 0.45 s sent adds
    // 0.05 s, and faster sending pays it back, down to zero.
    if (last) debtSeconds = Math.max(0, debtSeconds + (now - last.now) / 1000 - (sent - last.sent));
    recent = [...recent.filter((one) => now - one.now <= MEASURED_OVER_MS), { now, sent }];
    const [first] = recent;
    // Until the samples span more than 9 s there is no speed, and the timers stay untouched.
    const isLongEnough = first && now - first.now > MEASURED_OVER_MS * 0.9;
    return isLongEnough ? ((sent - first.sent) * 1000) / (now - first.now) : undefined;
  };

  return ({ now, time, isConnectionSlow }: Sample): string | undefined => {
    const speed = measure(now, time);
    if (speed === undefined) return undefined;
    const isSlow = lasts('slow', speed < WARN_SPEED, now);
    const isCritical = lasts('critical', speed < CRITICAL_SPEED, now);
    const hasRecovered = lasts('recovered', speed >= RECOVER_SPEED, now);
    const debt = `debt=${debtSeconds.toFixed(1)}s`;
    const figures = `speed=${speed.toFixed(3)}x ${debt}`;
    const origin = `origin=${isConnectionSlow ? 'delivery' : 'local-pipeline'}`;

    // Critical comes first because both timers can run out on the same sample. Only recovery leads
    // out of it.
    if (isCritical && level !== 'critical') {
      level = 'critical';
      return `debt-critical: critically below realtime: ${figures} ${origin}`;
    }
    if (isSlow && level !== 'critical' && level !== 'warning') {
      level = 'warning';
      return `debt-warning: sustained below realtime for 20s: ${figures} ${origin}`;
    }
    if (hasRecovered && level !== 'healthy') {
      level = 'healthy';
      return `debt-recovered: back at realtime: speed=${speed.toFixed(3)}x residual ${debt}`;
    }
    return undefined;
  };
};
