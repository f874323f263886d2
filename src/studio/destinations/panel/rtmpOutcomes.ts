import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { type Store, watch } from '../../../store';
import type { StudioState } from '../../runtime';

const CHECK_EVERY_MS = 1000;
/**
 * A server that is only restarting is back sooner; one that refuses a key never is. After 12 seconds without any
 * destination the Studio begins a new broadcast.
 */
const REFUSED_AFTER_MS = 10_000;

type Outcome = { ok: boolean; message: string };

/** Nothing while it is not decided. */
export const rtmpOutcome = (
  { status, veroStatus, veroError }: DestinationRecord,
  lostForMs: number | undefined,
): Outcome | undefined => {
  if (lostForMs !== undefined && lostForMs >= REFUSED_AFTER_MS)
    return { ok: false, message: veroError || 'The server kept refusing the connection - check the stream key.' };
  if (veroStatus === 'failed' || veroStatus === 'unconfirmed')
    return { ok: false, message: 'The media server could not publish to this destination.' };
  return status === 'VERO' && lostForMs === undefined ? { ok: true, message: '' } : undefined;
};

/** Of those that the broadcast goes to. */
const lostIds = ({ isVero, destinations, veroDestinationIds }: StudioState): string[] =>
  destinations
    .filter(({ id, status }) => isVero && status === 'Offline' && veroDestinationIds.includes(id))
    .map(({ id }) => id);

type Given = {
  store: Store<StudioState>;
  report: NonNullable<NonNullable<VarNeloBridge['savedRtmp']>['report']>;
};

/** Tells the host how broadcasts to saved servers went: each outcome once for a destination and broadcast. */
export const reportRtmpOutcomes = ({ store, report }: Given): (() => void) => {
  const reported = new Map<string, string>();
  const lostSince = new Map<string, number>();

  const check = () => {
    const { destinations, veroStreamId } = store.getState();
    const lost = lostIds(store.getState());
    const now = performance.now();
    for (const destination of destinations) {
      const { id, type, rtmpUrl, streamKey } = destination;
      if (type !== 'rtmp' || !rtmpUrl || !streamKey) continue;
      if (!lost.includes(id)) lostSince.delete(id);
      else if (!lostSince.has(id)) lostSince.set(id, now);
      const since = lostSince.get(id);
      const outcome = rtmpOutcome(destination, since === undefined ? undefined : now - since);
      if (!outcome) continue;
      const key = `${outcome.ok ? 'ok' : 'failed'}:${veroStreamId || 'session'}`;
      if (reported.get(id) === key) continue;
      reported.set(id, key);
      report({ rtmpUrl, streamKey, ...outcome }).catch(() => {});
    }
  };

  const stops = (['destinations', 'veroDestinationIds', 'veroStreamId'] as const).map((field) =>
    watch(store, (state) => state[field], check),
  );
  const timer = setInterval(() => {
    if (lostSince.size > 0) check();
  }, CHECK_EVERY_MS);
  check();
  return () => {
    clearInterval(timer);
    for (const stop of stops) stop();
  };
};
