import type { Store } from '../../store';
import type { StudioState } from '../runtime';
import type { ProgramRendererMetrics } from './picture/bus';

/** Less often on air, when Studio has more to do. */
const STATE_EVERY_MS = { live: 5000, otherwise: 1000 };
const LOG_EVERY_MS = 60_000;
/** Metrics come once a second, give or take a frame. */
const SLACK_MS = 100;

type Given = { store: Store<StudioState>; addLog: (line: string) => void };

/** Writes the published picture's metrics into the state and the log, no more often than somebody would read them. */
export const createMetricsSampler = ({ store, addLog }: Given) => {
  const lastAt = { state: Number.NEGATIVE_INFINITY, log: Number.NEGATIVE_INFINITY };
  let loggedCanvas = '';

  return ({ renderFps, drawMs, sourceCount, canvas, updatedAt }: ProgramRendererMetrics): void => {
    const { isVero, isStartingVero } = store.getState();
    const isDue = (what: keyof typeof lastAt, everyMs: number) => {
      if (updatedAt - lastAt[what] < everyMs - SLACK_MS) return false;
      lastAt[what] = updatedAt;
      return true;
    };
    if (isDue('state', STATE_EVERY_MS[isVero || isStartingVero ? 'live' : 'otherwise']))
      store.update((state) => ({
        ...state,
        streamMetrics: {
          ...state.streamMetrics,
          programRenderFps: renderFps,
          programDrawMs: drawMs,
          programSourceCount: sourceCount,
          programCanvas: canvas,
        },
      }));
    if (!isDue('log', canvas === loggedCanvas ? LOG_EVERY_MS : 0)) return;
    loggedCanvas = canvas;
    addLog(`[program-renderer] fps=${renderFps} draw=${drawMs}ms sources=${sourceCount} canvas=${canvas}`);
  };
};
