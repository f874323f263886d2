import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watchFields } from '../../store';
import type { StudioState } from '../runtime';
import { whyLost } from './records/selection';

const CHECK_EVERY_MS = 1000;
/**
 * A server that restarts is back sooner than this. One that refuses the key never comes back. It must be less than 12
 * seconds, because Studio then starts a new session if no destination is left.
 */
const REFUSED_AFTER_MS = 10_000;

type Outcome = { ok: boolean; message: string };

/** Gives nothing while the outcome is open. */
export const rtmpOutcome = (
  destination: DestinationRecord,
  lostForMs: number | undefined,
  keptDestinationIds: readonly string[],
): Outcome | undefined => {
  const { id, status, veroStatus } = destination;
  if (lostForMs !== undefined && lostForMs >= REFUSED_AFTER_MS)
    return {
      ok: false,
      message:
        whyLost(destination, keptDestinationIds) || 'The server kept refusing the connection - check the stream key.',
    };
  if (veroStatus === 'failed' || veroStatus === 'unconfirmed')
    return { ok: false, message: 'The media server could not publish to this destination.' };
  const isWorking = status === 'VERO' && lostForMs === undefined && keptDestinationIds.includes(id);
  return isWorking ? { ok: true, message: '' } : undefined;
};

/** The destinations of the running broadcast that are offline. */
const lostIds = ({ isVero, destinations, veroDestinationIds }: StudioState): string[] =>
  destinations
    .filter(({ id, status }) => isVero && status === 'Offline' && veroDestinationIds.includes(id))
    .map(({ id }) => id);

type Given = {
  store: Store<StudioState>;
  report: NonNullable<NonNullable<VarNeloBridge['savedRtmp']>['report']>;
};

/**
 * Tells the host whether a broadcast reached its RTMP servers. Reports each outcome once per destination and broadcast.
 */
export const reportRtmpOutcomes = ({ store, report }: Given): (() => void) => {
  const reported = new Map<string, string>();
  const lostSince = new Map<string, number>();

  const check = () => {
    const { destinations, veroStreamId, keptDestinationIds } = store.getState();
    const lost = lostIds(store.getState());
    const now = performance.now();
    for (const destination of destinations) {
      const { id, type, rtmpUrl, streamKey } = destination;
      if (type !== 'rtmp' || !rtmpUrl || !streamKey) continue;
      if (!lost.includes(id)) lostSince.delete(id);
      else if (!lostSince.has(id)) lostSince.set(id, now);
      const since = lostSince.get(id);
      const outcome = rtmpOutcome(destination, since === undefined ? undefined : now - since, keptDestinationIds);
      if (!outcome) continue;
      const key = `${outcome.ok ? 'ok' : 'failed'}:${veroStreamId || 'session'}`;
      if (reported.get(id) === key) continue;
      reported.set(id, key);
      report({ rtmpUrl, streamKey, ...outcome }).catch(() => {});
    }
  };

  const stopWatching = watchFields(
    store,
    ['destinations', 'keptDestinationIds', 'veroDestinationIds', 'veroStreamId'],
    check,
  );
  const timer = setInterval(() => {
    if (lostSince.size > 0) check();
  }, CHECK_EVERY_MS);
  check();
  return () => {
    clearInterval(timer);
    stopWatching();
  };
};
