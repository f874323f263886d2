import type { Store } from '../../store';
import type { StudioState } from '../runtime';
import type { ProgramRendererMetrics } from './picture/bus';

/** On air the Studio has more to say, and more to do. */
const PAUSES_MS = { live: { state: 5000, log: 10_000 }, otherwise: { state: 1000, log: 2000 } };
/** Metrics come once a second, give or take a frame. */
const SLACK_MS = 100;

type Given = { store: Store<StudioState>; addLog: (line: string) => void };

/** Takes the published picture's metrics into the state and the log, no more often than somebody would read them. */
export const createMetricsSampler = ({ store, addLog }: Given) => {
  const lastAt = { state: Number.NEGATIVE_INFINITY, log: Number.NEGATIVE_INFINITY };

  return ({ renderFps, drawMs, sourceCount, canvas, updatedAt }: ProgramRendererMetrics): void => {
    const { isVero, isStartingVero } = store.getState();
    const pauses = isVero || isStartingVero ? PAUSES_MS.live : PAUSES_MS.otherwise;
    const isDue = (what: keyof typeof lastAt) => {
      if (updatedAt - lastAt[what] < pauses[what] - SLACK_MS) return false;
      lastAt[what] = updatedAt;
      return true;
    };
    if (isDue('state'))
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
    if (isDue('log'))
      addLog(`[program-renderer] fps=${renderFps} draw=${drawMs}ms sources=${sourceCount} canvas=${canvas}`);
  };
};
