import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { DestinationRecord } from '../../../../bridge/platforms';
import { type Store, watch } from '../../../store';
import type { StudioState } from '../../runtime';

const CHECK_EVERY_MS = 5000;
/** A server that is only restarting is back sooner; one that refuses a key never is. */
const REFUSED_AFTER_MS = 20_000;

type Outcome = { ok: boolean; message: string };

/** Nothing while it is not decided. */
export const rtmpOutcome = (
  { status, veroStatus }: DestinationRecord,
  reconnectingForMs: number | undefined,
): Outcome | undefined => {
  if (reconnectingForMs !== undefined && reconnectingForMs >= REFUSED_AFTER_MS)
    return { ok: false, message: 'The server kept refusing the connection - check the stream key.' };
  if (veroStatus === 'failed' || veroStatus === 'unconfirmed')
    return { ok: false, message: 'The media server could not publish to this destination.' };
  return status === 'VERO' && reconnectingForMs === undefined ? { ok: true, message: '' } : undefined;
};

type Given = {
  store: Store<StudioState>;
  report: NonNullable<NonNullable<VarNeloBridge['savedRtmp']>['report']>;
};

/** Tells the host how broadcasts to saved servers went: each outcome once for a destination and broadcast. */
export const reportRtmpOutcomes = ({ store, report }: Given): (() => void) => {
  const reported = new Map<string, string>();
  const reconnectingSince = new Map<string, number>();

  const check = () => {
    const { destinations, reconnectingDestinationIds, veroStreamId } = store.getState();
    const now = Date.now();
    for (const destination of destinations) {
      const { id, type, rtmpUrl, streamKey } = destination;
      if (type !== 'rtmp' || !rtmpUrl || !streamKey) continue;
      if (!reconnectingDestinationIds.includes(id)) reconnectingSince.delete(id);
      else if (!reconnectingSince.has(id)) reconnectingSince.set(id, now);
      const since = reconnectingSince.get(id);
      const outcome = rtmpOutcome(destination, since === undefined ? undefined : now - since);
      if (!outcome) continue;
      const key = `${outcome.ok ? 'ok' : 'failed'}:${veroStreamId || 'session'}`;
      if (reported.get(id) === key) continue;
      reported.set(id, key);
      report({ rtmpUrl, streamKey, ...outcome }).catch(() => {});
    }
  };

  const stops = (['destinations', 'reconnectingDestinationIds', 'veroStreamId'] as const).map((field) =>
    watch(store, (state) => state[field], check),
  );
  const timer = setInterval(() => {
    if (store.getState().reconnectingDestinationIds.length > 0) check();
  }, CHECK_EVERY_MS);
  check();
  return () => {
    clearInterval(timer);
    for (const stop of stops) stop();
  };
};
