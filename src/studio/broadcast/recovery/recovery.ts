import { patch, watch } from '../../../store';
import { whyLost, withoutStreamKeys } from '../../destinations';
import type { RecoveryBanner, StudioState } from '../../runtime';
import { seekService } from '../activeVero';
import type { Attempts } from '../attempts';
import { KEPT_AFTER_MS } from '../health/trials';
import { type StartOutcome, VERO_OPEN_ON_ANOTHER_DEVICE } from '../start/goVero';
import type { StudioAccess } from '../studioAccess';
import { endedText } from '../takeover/longGap';
import { initialVeroState } from '../veroFields';
import { pause, within } from '../waiting';
import { formatBroadcastDiagnosticReport } from './diagnosticReport';
import { type BroadcastFailure, buildTerminalFailure, reasonCodeOf } from './failures';
import { createBroadcastRecoverySupervisor, MAX_ATTEMPTS, type RecoveryDecision } from './supervisor';

const RESTART_WITHIN_MS = 45_000;
const RESTART_TOO_SLOW = 'restart did not reach live within 45s';
const RESTORED_SHOWN_MS = 5000;
const KEPT_EVENTS = 200;
const SERVICE_WITHIN_MS = 10 * 60_000;
const ASK_AGAIN_MS = 2000;
/** A router takes one to three minutes to restart. */
const DESTINATIONS_WITHIN_MS = 10 * 60_000;

const RECOVERING =
  'Connection interrupted - Studio is starting a fresh broadcast session. Sources, mixer, layout, and destination selection stay ready; the previous output has stopped.';
const DEGRADED = 'Connection quality degraded - monitoring the broadcast.';
const LONGEST_QUOTE = 200;
const KEEPS_TRYING = 'Studio keeps trying for ten minutes and goes back on air by itself.';
const unreachableText = (quoted: string) =>
  quoted
    ? `You are off air: VarNelo answers ${quoted}. ${KEEPS_TRYING}`
    : `You are off air: VarNelo cannot be reached. ${KEEPS_TRYING} If this network has a sign-in page, open it in your browser.`;
const AWAITING_RECEIVERS = 'Broadcast restarted. Waiting for your destinations.';
const RESUMES = 'Your broadcast resumes by itself if they answer within ten minutes.';
const DESTINATIONS_UNREACHABLE = `None of your destinations receives the show. Check your internet connection. If it works, look at the platform's page: the stream may have been ended there. ${RESUMES}`;
const CORRECT_IT =
  'Correct it with the pencil under Destinations: Studio tries it again at once. If nothing is wrong there, check your internet connection.';
const PAGE_LOST = 'Studio restarted while you were on air. Your broadcast resumes in a moment.';

const isReceived = ({ destinations, veroDestinationIds }: StudioState): boolean =>
  destinations.some(({ id, status }) => status === 'VERO' && veroDestinationIds.includes(id));

const hasBeenKept = ({ veroDestinationIds, keptDestinationIds }: StudioState): boolean =>
  veroDestinationIds.some((id) => keptDestinationIds.includes(id));

/** What each destination has refused, as long as none has kept the show. */
const whyUnseen = (state: StudioState): string =>
  hasBeenKept(state)
    ? ''
    : state.destinations
        .filter((one) => state.veroDestinationIds.includes(one.id) && whyLost(one, state.keptDestinationIds))
        .map((one) => `“${one.name}”: ${whyLost(one, state.keptDestinationIds)}`)
        .join('\n');

const unseenText = (state: StudioState): string => {
  const reasons = whyUnseen(state);
  if (!reasons) return DESTINATIONS_UNREACHABLE;
  // A destination of a connected account has no pencil.
  const isCorrectable = state.destinations.some(({ type, veroError }) => type === 'rtmp' && veroError);
  return `Nobody receives your show. ${reasons}\n${isCorrectable ? CORRECT_IT : RESUMES}`;
};

/** A fresh session sends the same stream keys to the same servers. It gets new ones only for connected accounts. */
const wouldBeRefusedAgain = (state: StudioState): boolean =>
  !hasBeenKept(state) &&
  state.destinations.every(({ id, type }) => type === 'rtmp' || !state.veroDestinationIds.includes(id));

type Given = { access: StudioAccess; attempts: Attempts; restart: () => Promise<StartOutcome> };
type Takeover = {
  veroStartedAt: number | null;
  silentForMs: number;
  /** Resolves when the sources that were on air are back. */
  isReady: Promise<unknown>;
};

/** Replaces a failed broadcast with a fresh one. Scene, mix and destinations stay as they are. */
export const createRecovery = ({ access, attempts, restart }: Given) => {
  const { store, machine, notices, addLog } = access;
  const supervisor = createBroadcastRecoverySupervisor();
  let events: string[] = [];
  /** When the show went on air, on the steady clock. `veroStartedAt` changes with each session. */
  let onAirSince: number | undefined;
  let uptimeSeconds = 0;
  /** Counts the changes of the banner. Work that began under an older banner is out of date, and must stop. */
  let round = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopAwaitingReceivers = () => {};
  /** What the service last answered in place of a proper answer, in quotation marks. */
  let quoted = '';
  /** When the last page died, until viewers have the show back and the operator is told how long they saw nothing. */
  let pageLostAt: number | undefined;

  const logRecoveryEvent = (line: string) => {
    addLog(`[recovery] ${line}`);
    events = [...events, `${new Date().toLocaleString()} [recovery] ${line}`].slice(-KEPT_EVENTS);
  };
  const show = (recoveryBanner: RecoveryBanner | null) => {
    round += 1;
    clearTimeout(timer);
    stopAwaitingReceivers();
    patch(store, { recoveryBanner });
  };
  /** The broadcast will not be restarted. Its destinations become ready for the next one. */
  const endRecovery = () => {
    pageLostAt = undefined;
    show(null);
    patch(store, initialVeroState(store.getState()));
  };
  const showRecovering = (attempt: number, message: string) =>
    show({ phase: 'recovering', message, attempt, maxAttempts: MAX_ATTEMPTS });

  /** During a recovery the banner informs the operator, and no dialog appears. */
  const failCurrentSession = (reason: string, message: string) => {
    if (!attempts.current()) return;
    const isSilent = store.getState().recoveryBanner?.phase === 'recovering' || reason === 'recovery-exhausted';
    attempts.end({ type: 'FAILED', reason: message });
    if (!isSilent)
      patch(store, { veroFailure: { message: withoutStreamKeys(message, store.getState().destinations) } });
    const silent = isSilent ? ' (silent - automatic recovery in progress)' : '';
    addLog(`[stream] live failure (${reason}); stream stopped.${silent} ${message}`);
  };

  /**
   * Restarts once the service can be reached, so that no attempt is wasted on a server that is down. Gives nothing if
   * another decision has been made in the meantime.
   */
  const restartWhenReachable = async (
    attempt: number,
    text: string,
  ): Promise<StartOutcome | 'service-lost' | undefined> => {
    const until = performance.now() + SERVICE_WITHIN_MS;
    let ownRound = round;
    const say = (message: string) => {
      if (store.getState().recoveryBanner?.message !== message) showRecovering(attempt, message);
      ownRound = round;
    };
    /** The service answers, but its media server does not. The banner then stays as it is until that changes. */
    let isMediaAway = false;
    const onProgress = () => {
      if (round === ownRound && machine.getSnapshot().gate.firstFrame) say(text);
    };
    while (performance.now() < until) {
      const service = await seekService(access);
      if (round !== ownRound) return undefined;
      let { words = '' } = service;
      if (service.isThere) {
        if (!isMediaAway) {
          say(text);
          logRecoveryEvent(`attempt ${attempt}/${MAX_ATTEMPTS} starting (replace → fresh media session).`);
        }
        const stopListening = machine.subscribe(onProgress);
        const outcome = await within(RESTART_WITHIN_MS, restart());
        stopListening();
        if (round !== ownRound) return undefined;
        if (outcome?.kind !== 'unanswered') {
          quoted = '';
          return outcome ?? { kind: 'failed', message: RESTART_TOO_SLOW };
        }
        isMediaAway = true;
        words = outcome.words ?? '';
      } else isMediaAway = false;
      const { destinations, recoveryBanner } = store.getState();
      quoted = words && `“${withoutStreamKeys(words, destinations).trim().slice(0, LONGEST_QUOTE).replace(/\.$/, '')}”`;
      const message = unreachableText(quoted);
      if (recoveryBanner?.message !== message)
        logRecoveryEvent(`the service cannot be reached; waiting for it. ${quoted}`.trim());
      say(message);
      await pause(ASK_AGAIN_MS);
      if (round !== ownRound) return undefined;
    }
    return 'service-lost';
  };

  /** Waits for a destination: the service has the broadcast, but perhaps nobody receives it yet. */
  const awaitReceivers = (message: string) => {
    const onReceived = () => {
      if (pageLostAt) patch(store, { veroGapSeconds: Math.round((Date.now() - pageLostAt) / 1000) });
      pageLostAt = undefined;
      const decision = supervisor.restored(performance.now());
      show(null);
      // A destination may drop the show again within seconds, so nothing is called restored before.
      const confirm = (isStillReceived: boolean) => {
        clearTimeout(timer);
        if (isStillReceived) timer = setTimeout(perform, KEPT_AFTER_MS, decision);
      };
      confirm(true);
      stopAwaitingReceivers = watch(store, isReceived, confirm);
    };
    if (isReceived(store.getState())) return onReceived();
    show({ phase: 'degraded', message });
    stopAwaitingReceivers = watch(store, isReceived, onReceived);
  };

  const runAttempt = async (attempt: number, text: string) => {
    const outcome = await restartWhenReachable(attempt, text);
    if (!outcome) return;
    if (outcome === 'service-lost')
      return perform(supervisor.serviceLost('The service could not be reached for ten minutes.'));
    if (outcome.kind === 'vero') return awaitReceivers(AWAITING_RECEIVERS);
    if (outcome.kind !== 'open-elsewhere') return perform(supervisor.attemptFailed(outcome.message));
    logRecoveryEvent(`attempt ${attempt} stopped: ${VERO_OPEN_ON_ANOTHER_DEVICE}. No further restarts.`);
    supervisor.reset();
    endRecovery();
    if (outcome.notice) notices.showNoticeModal(outcome.notice);
  };

  const giveUp = (cause: BroadcastFailure, used: number) => {
    const { destinations, quality, veroSetup, veroDestinationIds } = store.getState();
    const hide = (text: string) => withoutStreamKeys(text, destinations);
    const failure = buildTerminalFailure(
      { ...cause, message: hide(cause.message) },
      {
        attempts: used,
        maxAttempts: MAX_ATTEMPTS,
        destinations: destinations
          .filter(({ id }) => veroDestinationIds.includes(id))
          .map(({ name, platform, id }) => name || platform || id),
        ended: endedText(veroSetup?.streamTitle, 0),
        reasons: quoted ? `VarNelo answered ${quoted}.` : hide(whyUnseen(store.getState())),
      },
    );
    const reasonCode = reasonCodeOf(cause.kind);
    const generation = machine.generation();
    const report = hide(
      formatBroadcastDiagnosticReport({
        failure,
        reasonCode,
        uptimeSeconds,
        quality: veroSetup?.quality ?? quality,
        generation,
        events,
      }),
    );
    logRecoveryEvent(
      `TERMINAL after ${used}/${MAX_ATTEMPTS} attempts: ${failure.technicalReason} (stage=${failure.stage}). Modal shown.`,
    );
    failCurrentSession('recovery-exhausted', failure.technicalReason);
    endRecovery();
    patch(store, { veroFailure: { message: failure.userReason, terminal: failure, report } });
  };

  const recover = (
    { attempt, delayMs, message }: Extract<RecoveryDecision, { type: 'recover' }>,
    {
      text = [RECOVERING, whyUnseen(store.getState())].filter(Boolean).join('\n'),
      isReady = Promise.resolve(),
    }: { text?: string; isReady?: Promise<unknown> } = {},
  ) => {
    logRecoveryEvent(`${message} (backoff ${delayMs}ms)`);
    showRecovering(attempt, text);
    failCurrentSession(`recovery-attempt-${attempt}`, 'automatic recovery restart');
    const ownRound = round;
    timer = setTimeout(async () => {
      await isReady;
      if (round === ownRound) runAttempt(attempt, text);
    }, delayMs);
  };

  const perform = (decision: RecoveryDecision): void => {
    if (decision.type === 'terminal') giveUp(decision.failure, decision.attempts);
    else if (decision.type === 'recover') recover(decision);
    else if (decision.type === 'wait') {
      logRecoveryEvent(decision.message);
      awaitReceivers(unseenText(store.getState()));
      timer = setTimeout(() => perform(supervisor.waitedInVain(decision.failure)), DESTINATIONS_WITHIN_MS);
    } else if (decision.type !== 'ignore') {
      logRecoveryEvent(decision.message);
      show({ phase: decision.type, message: decision.type === 'degraded' ? DEGRADED : decision.message });
      if (decision.type === 'restored') timer = setTimeout(show, RESTORED_SHOWN_MS, null);
    }
  };

  return {
    goVero: () => {
      onAirSince ??= performance.now();
      supervisor.goVero();
    },
    /**
     * The operator starts a broadcast, which gets all its attempts. A new show also gets a report and an uptime of its
     * own.
     */
    beginFresh: ({ isNewShow }: { isNewShow: boolean }) => {
      supervisor.reset();
      if (!isNewShow) return;
      events = [];
      onAirSince = undefined;
    },
    /** The operator or another device has ended the broadcast, so it is not restarted. */
    userStopRequested: () => {
      supervisor.userStopRequested();
      pageLostAt = undefined;
      show(null);
    },
    /** The page before this one has died on air. */
    takeOver: ({ veroStartedAt, silentForMs, isReady }: Takeover) => {
      pageLostAt = Date.now() - silentForMs;
      uptimeSeconds = Math.round((pageLostAt - (veroStartedAt ?? pageLostAt)) / 1000);
      onAirSince = performance.now() - silentForMs - uptimeSeconds * 1000;
      supervisor.goVero();
      const message = 'The page of the Studio stopped and was loaded again.';
      const failure: BroadcastFailure = { kind: 'heartbeat-lost', stage: 'renderer', message };
      const decision = supervisor.onFailure(failure, performance.now());
      if (decision.type === 'recover') recover(decision, { text: PAGE_LOST, isReady });
    },
    reportDegraded: (message: string) => perform(supervisor.reportDegraded(message)),
    reportHealthy: () => perform(supervisor.reportHealthy()),
    /** Restarts a broadcast that was on air. A start that fails earlier is not repeated. */
    routeBroadcastFailure: (failure: BroadcastFailure) => {
      const { veroStartedAt } = store.getState();
      if (veroStartedAt === null) return failCurrentSession(failure.kind, failure.message);
      patch(store, { veroEndReason: reasonCodeOf(failure.kind) });
      uptimeSeconds = Math.round((performance.now() - (onAirSince ?? performance.now())) / 1000);
      const decision = supervisor.onFailure(failure, performance.now(), wouldBeRefusedAgain(store.getState()));
      if (decision.type !== 'ignore') return perform(decision);
      logRecoveryEvent(`${failure.kind} ignored: ${decision.reason}`);
      failCurrentSession(failure.kind, failure.message);
    },
  };
};
export type Recovery = ReturnType<typeof createRecovery>;
