import type { BroadcastFailure } from './failures';

export const MAX_ATTEMPTS = 3;
const RESTART_AFTER_MS = [1000, 3000, 6000];
/**
 * If a broadcast fails again within this time, its restart did not solve the problem, and the attempts are not reset.
 */
const STABILITY_WINDOW_MS = 90_000;

export type RecoveryDecision =
  | { type: 'ignore'; reason: string }
  | { type: 'degraded' | 'restored'; message: string }
  | { type: 'recover'; attempt: number; delayMs: number; message: string }
  | { type: 'wait'; failure: BroadcastFailure; message: string }
  | { type: 'terminal'; attempts: number; failure: BroadcastFailure };

const ignore = (reason: string): RecoveryDecision => ({ type: 'ignore', reason });

/** Decides whether and when to restart a failed broadcast, and when to give up. It only decides: `recovery.ts` acts. */
export const createBroadcastRecoverySupervisor = () => {
  let phase: 'idle' | 'live' | 'degraded' | 'recovering' | 'waiting' | 'terminal' = 'idle';
  let attempts = 0;
  /** Undefined until the audience has the show back. */
  let restoredAtMs: number | undefined;
  let lastFailure: BroadcastFailure | undefined;

  const decide = (failure: BroadcastFailure): RecoveryDecision => {
    lastFailure = failure;
    if (attempts >= MAX_ATTEMPTS) {
      phase = 'terminal';
      return { type: 'terminal', attempts, failure };
    }
    phase = 'recovering';
    restoredAtMs = undefined;
    attempts += 1;
    return {
      type: 'recover',
      attempt: attempts,
      delayMs: RESTART_AFTER_MS[attempts - 1] ?? 1000,
      message: `Connection interrupted - starting a fresh broadcast session (attempt ${attempts}/${MAX_ATTEMPTS}). Workspace sources, mixer, layout, and destination selection are preserved. Cause: ${failure.kind} @ ${failure.stage}.`,
    };
  };

  return {
    /** After a restart, the broadcast is restored only when a destination receives it. */
    goVero: () => {
      phase = phase === 'recovering' ? 'waiting' : 'live';
    },
    userStopRequested: () => {
      phase = 'idle';
    },
    reset: () => {
      phase = 'idle';
      attempts = 0;
    },
    reportDegraded: (message: string): RecoveryDecision => {
      if (phase !== 'live') return ignore(phase === 'degraded' ? 'already degraded' : 'not live');
      phase = 'degraded';
      return { type: 'degraded', message: `Broadcast degraded: ${message}` };
    },
    reportHealthy: (): RecoveryDecision => {
      if (phase !== 'degraded') return ignore('not degraded');
      phase = 'live';
      return { type: 'restored', message: 'Broadcast back to realtime.' };
    },
    /** `isRefused`: the destinations would refuse a fresh session, too. */
    onFailure: (failure: BroadcastFailure, now: number, isRefused = false): RecoveryDecision => {
      if (phase === 'idle' || phase === 'terminal') return ignore(`not live (phase=${phase})`);
      if (phase === 'recovering') return ignore('recovery already in progress (single-flight)');
      if (restoredAtMs !== undefined && now - restoredAtMs >= STABILITY_WINDOW_MS) attempts = 0;
      if (failure.kind !== 'destination-lost' || (attempts === 0 && !isRefused)) return decide(failure);
      phase = 'waiting';
      const message = 'A fresh session would reach no destination either; waiting for them in this one.';
      return { type: 'wait', failure, message };
    },
    waitedInVain: (failure: BroadcastFailure): RecoveryDecision => {
      phase = 'terminal';
      return { type: 'terminal', attempts, failure };
    },
    restored: (now: number): RecoveryDecision => {
      phase = 'live';
      restoredAtMs = now;
      if (attempts === 0) return ignore('the broadcast was not replaced');
      // A line may break any number of times.
      if (lastFailure?.kind === 'socket-lost') attempts = 0;
      return {
        type: 'restored',
        message:
          'Broadcast restored in a fresh session. Sources, mixer, layout, and destination selection were preserved.',
      };
    },
    /** The service could not be reached at all, so this does not count as an attempt. */
    serviceLost: (message: string): RecoveryDecision => {
      if (phase !== 'recovering') return ignore('user stopped during recovery');
      phase = 'terminal';
      return {
        type: 'terminal',
        attempts: attempts - 1,
        failure: { kind: 'socket-lost', stage: 'media-server', message },
      };
    },
    attemptFailed: (message: string): RecoveryDecision => {
      if (phase !== 'recovering' || !lastFailure) return ignore('user stopped during recovery');
      return decide({ ...lastFailure, message: `${lastFailure.message} | attempt failed: ${message}` });
    },
  };
};
