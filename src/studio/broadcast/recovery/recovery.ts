import { patch } from '../../../store';
import { withoutStreamKeys } from '../../destinations';
import type { RecoveryBanner } from '../../runtime';
import type { Attempts } from '../attempts';
import { type StartOutcome, VERO_OPEN_ON_ANOTHER_DEVICE } from '../start/goVero';
import type { StudioAccess } from '../studioAccess';
import { within } from '../waiting';
import { formatBroadcastDiagnosticReport } from './diagnosticReport';
import { type BroadcastFailure, buildTerminalFailure, reasonCodeOf } from './failures';
import { createBroadcastRecoverySupervisor, MAX_ATTEMPTS, type RecoveryDecision } from './supervisor';

const RESTART_WITHIN_MS = 45_000;
const RESTART_TOO_SLOW = 'restart did not reach live within 45s';
const RESTORED_SHOWN_MS = 5000;
const KEPT_EVENTS = 200;

const RECOVERING =
  'Connection interrupted - Studio is starting a fresh broadcast session. Sources, mixer, layout, and destination selection stay ready; the previous output has stopped.';
const DEGRADED = 'Connection quality degraded - monitoring the broadcast.';

type Given = { access: StudioAccess; attempts: Attempts; restart: () => Promise<StartOutcome> };

/** Replaces a broadcast that has failed by a fresh one, with the scene, the mix and the destinations as they are. */
export const createRecovery = ({ access, attempts, restart }: Given) => {
  const { store, machine, notices, addLog } = access;
  const supervisor = createBroadcastRecoverySupervisor();
  let events: string[] = [];
  let uptimeSeconds = 0;
  /** Counts the banners. What was begun under one of them has no say once another is shown, or none. */
  let round = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const logRecoveryEvent = (line: string) => {
    addLog(`[recovery] ${line}`);
    events = [...events, `${new Date().toLocaleTimeString()} [recovery] ${line}`].slice(-KEPT_EVENTS);
  };
  const show = (recoveryBanner: RecoveryBanner | null) => {
    round += 1;
    clearTimeout(timer);
    patch(store, { recoveryBanner });
  };

  /** While a recovery runs its banner speaks, and a dialog would only stand in the way. */
  const failCurrentSession = (reason: string, message: string) => {
    if (!attempts.current()) return;
    const isSilent = store.getState().recoveryBanner?.phase === 'recovering' || reason === 'recovery-exhausted';
    attempts.end({ type: 'FAILED', reason: message });
    if (!isSilent)
      patch(store, { veroFailure: { message: withoutStreamKeys(message, store.getState().destinations) } });
    const silent = isSilent ? ' (silent - automatic recovery in progress)' : '';
    addLog(`[stream] live failure (${reason}); stream stopped.${silent} ${message}`);
  };

  const runAttempt = async (attempt: number) => {
    const ownRound = round;
    logRecoveryEvent(`attempt ${attempt}/${MAX_ATTEMPTS} starting (replace → fresh media session).`);
    const outcome = await within(RESTART_WITHIN_MS, restart());
    if (round !== ownRound) return;
    if (outcome?.kind === 'vero') return perform(supervisor.attemptSucceeded(Date.now()));
    if (outcome?.kind !== 'open-elsewhere')
      return perform(supervisor.attemptFailed(outcome?.message ?? RESTART_TOO_SLOW));
    logRecoveryEvent(`attempt ${attempt} stopped: ${VERO_OPEN_ON_ANOTHER_DEVICE}. No further restarts.`);
    supervisor.reset();
    show(null);
    if (outcome.notice) notices.showNoticeModal(outcome.notice);
  };

  const giveUp = (cause: BroadcastFailure, used: number) => {
    const { destinations, quality } = store.getState();
    const hide = (text: string) => withoutStreamKeys(text, destinations);
    const failure = buildTerminalFailure(
      { ...cause, message: hide(cause.message) },
      {
        attempts: used,
        maxAttempts: MAX_ATTEMPTS,
        destinations: destinations
          .filter(({ enabled, status }) => enabled || status === 'VERO')
          .map(({ name, platform, id }) => name || platform || id),
      },
    );
    const reasonCode = reasonCodeOf(cause.kind);
    const generation = machine.generation();
    const report = hide(
      formatBroadcastDiagnosticReport({ failure, reasonCode, uptimeSeconds, quality, generation, events }),
    );
    logRecoveryEvent(
      `TERMINAL after ${used}/${MAX_ATTEMPTS} attempts: ${failure.technicalReason} (stage=${failure.stage}). Modal shown.`,
    );
    failCurrentSession('recovery-exhausted', failure.technicalReason);
    show(null);
    patch(store, { veroFailure: { message: failure.userReason, terminal: failure, report } });
  };

  const perform = (decision: RecoveryDecision): void => {
    if (decision.type === 'terminal') giveUp(decision.failure, decision.attempts);
    else if (decision.type === 'recover') {
      const { attempt, delayMs } = decision;
      logRecoveryEvent(`${decision.message} (backoff ${delayMs}ms)`);
      show({ phase: 'recovering', message: RECOVERING, attempt, maxAttempts: MAX_ATTEMPTS });
      failCurrentSession(`recovery-attempt-${attempt}`, 'automatic recovery restart');
      timer = setTimeout(runAttempt, delayMs, attempt);
    } else if (decision.type !== 'ignore') {
      logRecoveryEvent(decision.message);
      show({ phase: decision.type, message: decision.type === 'degraded' ? DEGRADED : decision.message });
      if (decision.type === 'restored') timer = setTimeout(show, RESTORED_SHOWN_MS, null);
    }
  };

  return {
    goVero: supervisor.goVero,
    /** The broadcast is over by somebody's will: nothing of it comes back. */
    userStopRequested: () => {
      supervisor.userStopRequested();
      show(null);
    },
    reportDegraded: (message: string) => perform(supervisor.reportDegraded(message)),
    reportHealthy: () => perform(supervisor.reportHealthy()),
    /** What was on air is started again; what fails before it got there has simply failed. */
    routeBroadcastFailure: (failure: BroadcastFailure) => {
      const { veroStartedAt } = store.getState();
      if (veroStartedAt === null) return failCurrentSession(failure.kind, failure.message);
      uptimeSeconds = Math.round((Date.now() - veroStartedAt) / 1000);
      const decision = supervisor.onFailure(failure, Date.now());
      if (decision.type !== 'ignore') return perform(decision);
      logRecoveryEvent(`${failure.kind} ignored: ${decision.reason}`);
      failCurrentSession(failure.kind, failure.message);
    },
  };
};
