/*
 * Keeps the state of going on air in a pure reducer with a store around it. A start passes through
 * validation, session and pipeline, then waits until the gate holds all four confirmations.
 * requestStart hands out the generation number that later confirmations must carry, so reports
 * from an earlier start change nothing. The button is derived from the same state, plus whether a
 * start is allowed.
 */
import type { StartRefusalCode } from '../../../bridge/broadcast/stream';
import { createStore } from '../../store';

type VeroState =
  | 'idle'
  | 'validating'
  | 'creating-session'
  | 'starting-pipeline'
  | 'awaiting-first-frame'
  | 'awaiting-server-vero'
  | 'vero'
  | 'failed'
  | 'stopping';

/** All of these must be confirmed before Studio shows that it is on air. */
type Gate = { sessionCreated: boolean; firstFrame: boolean; ffmpegActive: boolean; serverVero: boolean };

export type GoVeroState = {
  state: VeroState;
  /** Counts the starts. An action with an older number comes too late, and is ignored. */
  generation: number;
  gate: Gate;
  failure?: string;
};

export type GoVeroAction =
  | { type: 'START_REQUESTED' | 'VALIDATED' | 'STOP_REQUESTED' | 'STOPPED' }
  | { type: 'VALIDATION_FAILED' | 'STOP_FAILED'; reason: string }
  | {
      type: 'SESSION_CREATED' | 'PIPELINE_STARTED' | 'FIRST_FRAME' | 'FFMPEG_ACTIVE' | 'SERVER_VERO';
      generation: number;
    }
  | { type: 'FAILED'; generation?: number; reason?: string };

const CLOSED: Gate = { sessionCreated: false, firstFrame: false, ffmpegActive: false, serverVero: false };
const FLAGS = { FIRST_FRAME: 'firstFrame', FFMPEG_ACTIVE: 'ffmpegActive', SERVER_VERO: 'serverVero' } as const;

export const isAtRest = (state: VeroState): boolean => state === 'idle' || state === 'failed';

/** Confirmations may come in any order. The gate keeps those that came early. */
const advanceVeroGate = (current: GoVeroState): GoVeroState => {
  const { state, gate } = current;
  // In other states an early flag stays in the gate but moves nothing. PIPELINE_STARTED calls this
  // again, and then it counts.
  if (state !== 'awaiting-first-frame' && state !== 'awaiting-server-vero') return current;
  if (Object.values(gate).every(Boolean)) return { ...current, state: 'vero' };
  // The server is shown as the missing part only when firstFrame and ffmpegActive are both there.
  // With one of them alone, the state is awaiting-first-frame.
  return { ...current, state: gate.firstFrame && gate.ffmpegActive ? 'awaiting-server-vero' : 'awaiting-first-frame' };
};

/** Gives back the same object if the action does not fit the state. */
export const reduceGoVeroState = (current: GoVeroState, action: GoVeroAction): GoVeroState => {
  const { state, generation, gate } = current;
  // An action without a number counts as current, such as a FAILED that leaves it out.
  if ('generation' in action && (action.generation ?? generation) !== generation) return current;
  switch (action.type) {
    case 'START_REQUESTED':
      // The new object drops the old failure and closes the gate, so nothing confirmed for the
      // last start counts for this one.
      return isAtRest(state) ? { state: 'validating', generation: generation + 1, gate: CLOSED } : current;
    case 'VALIDATED':
      return state === 'validating' ? { ...current, state: 'creating-session' } : current;
    case 'VALIDATION_FAILED':
      return state === 'validating' ? { ...current, state: 'failed', failure: action.reason } : current;
    case 'SESSION_CREATED':
      if (state !== 'creating-session') return current;
      // No other action sets sessionCreated, so the gate cannot be full before the session exists.
      return { ...current, state: 'starting-pipeline', gate: { ...gate, sessionCreated: true } };
    case 'PIPELINE_STARTED':
      // If the other three flags came early, this goes straight to vero.
      return state === 'starting-pipeline' ? advanceVeroGate({ ...current, state: 'awaiting-first-frame' }) : current;
    case 'FIRST_FRAME':
    case 'FFMPEG_ACTIVE':
    case 'SERVER_VERO':
      return advanceVeroGate({ ...current, gate: { ...gate, [FLAGS[action.type]]: true } });
    case 'FAILED':
      // A second failure is ignored, so the first reason stays.
      return isAtRest(state) ? current : { ...current, state: 'failed', failure: action.reason };
    case 'STOP_REQUESTED':
      // A failed start can be stopped too, and STOPPED then brings it back to idle.
      return state === 'idle' ? current : { ...current, state: 'stopping' };
    case 'STOP_FAILED':
      return state === 'stopping' ? { ...current, state: 'vero', failure: action.reason } : current;
    case 'STOPPED':
      // This applies in any state. The generation is kept, so the next start gets a number that
      // was not used before.
      return { state: 'idle', generation, gate: CLOSED };
  }
};

export const createGoVeroStore = () => {
  const store = createStore<GoVeroState>({ state: 'idle', generation: 0, gate: CLOSED });
  const dispatch = (action: GoVeroAction): GoVeroState => {
    store.update((state) => reduceGoVeroState(state, action));
    return store.getState();
  };
  return {
    getSnapshot: store.getState,
    subscribe: store.subscribe,
    dispatch,
    generation: () => store.getState().generation,
    requestStart: (): { ok: true; generation: number } | { ok: false; generation: number; code: StartRefusalCode } => {
      const { state, generation } = store.getState();
      // The number is read from the state after the dispatch: at rest with 3, the caller gets 4.
      if (isAtRest(state)) return { ok: true, generation: dispatch({ type: 'START_REQUESTED' }).generation };
      return { ok: false, generation, code: state === 'vero' ? 'STREAM_ALREADY_ACTIVE' : 'STREAM_START_IN_PROGRESS' };
    },
  };
};
export type GoVeroMachine = ReturnType<typeof createGoVeroStore>;

export const goVeroButtonModel = (state: VeroState, canGoVero: boolean) => {
  if (state === 'vero') return { mode: 'end', disabled: false, label: 'END VERO' } as const;
  if (state === 'stopping') return { mode: 'end', disabled: true, label: 'STOPPING…' } as const;
  // After a failure the operator can start again. canGoVero matters only here, since the other
  // states fix the button themselves.
  if (isAtRest(state)) return { mode: 'go-vero', disabled: !canGoVero, label: 'GO VERO' } as const;
  return { mode: 'go-vero', disabled: true, label: 'STARTING…' } as const;
};
