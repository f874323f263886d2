/*
 * Once a second, this judges a running broadcast and passes at most one failure per tick to
 * `onFailure`. Connection states and samples that arrive between ticks only update shared
 * variables, and the next tick reads them. The tick first feeds the grace timers, then lets lost
 * destinations reconnect, and last judges the expired timers and the frame count. A failure does
 * not stop the ticks; the abort signal does.
 */
import type { PublisherSample } from '../publisher/publisherMeter';
import type { BroadcastFailure } from '../recovery/failures';
import { createDestinationWatch, type DestinationWatchGiven } from './destinationWatch';
import { createGraceTimers } from './graceTimers';
import { createPipelineStallDetector, type StallVerdict, VERO_STALL_TICK_MS } from './stallDetector';

const WATCHDOG_PERF_LOG_MS = 60_000;
const MEDIA_FLOWED_WITHIN_MS = 5000;
const GRACE_MS = {
  // A service that ends a broadcast on purpose also closes the connection. This leaves time for its reason to arrive.
  connection: 1000,
  socket: 8000,
  destinations: 12_000,
};

const STALLED: BroadcastFailure = {
  kind: 'stall',
  stage: 'renderer',
  message:
    'The live video pipeline stalled (all production signals - worker frames, fMP4 chunks, FFmpeg input/output, and Vero frames - stopped progressing).',
};
export const CONNECTION_LOST: BroadcastFailure = {
  kind: 'socket-lost',
  stage: 'media-server',
  message: 'The connection that carries picture and sound was lost.',
};

type Heap = { usedJSHeapSize: number; totalJSHeapSize: number; jsHeapSizeLimit: number };
const describeHeap = (): string => {
  const heap = (performance as { memory?: Heap }).memory;
  // `performance.memory` is not a standard and exists only in Chromium-based browsers. Elsewhere
  // the log line simply ends without heap numbers.
  if (!heap) return '';
  const mb = (bytes: number) => Math.round(bytes / 2 ** 20);
  return ` rendererUsedHeapMB=${mb(heap.usedJSHeapSize)} rendererTotalHeapMB=${mb(heap.totalJSHeapSize)} rendererHeapLimitMB=${mb(heap.jsHeapSizeLimit)}`;
};
const describeVerdict = ({ ageMs, timerDelayMs }: StallVerdict): string =>
  `lastProgramFrameAgeMs=${Math.round(ageMs)} watchdogTimerDelayMs=${Math.round(timerDelayMs)}`;

type Given = DestinationWatchGiven & {
  onFailure: (failure: BroadcastFailure) => void;
};

/**
 * Watches one broadcast until the signal ends it, and judges it by the frames that have left this computer. It uses the
 * steady clock, so that a corrected system time does not look like a stall.
 */
export const runVeroWatchdog = ({ onFailure, ...given }: Given) => {
  const { store, addLog } = given.access;
  const destinations = createDestinationWatch(given);
  const timers = createGraceTimers(GRACE_MS);
  const detector = createPipelineStallDetector(performance.now());
  let connection: RTCPeerConnectionState = 'connected';
  let isServerHeard = true;
  let lastMediaFlowAt = performance.now();
  let logged: { at: number; decision: StallVerdict['decision'] } = { at: performance.now(), decision: 'healthy' };

  const judgeTimer = (key: keyof typeof GRACE_MS, badForMs: number, now: number): BroadcastFailure | undefined => {
    const seconds = Math.round(badForMs / 1000);
    if (key === 'connection') return CONNECTION_LOST;
    if (key === 'destinations') {
      if (destinations.isOneReturning()) {
        // The entry keeps its start time, so the question comes back on each tick. Once no
        // destination is returning and all are still offline, the failure follows without another
        // 12 seconds.
        timers.putOff(key);
        return undefined;
      }
      const message = `Every enabled destination stayed disconnected for ${seconds}s.`;
      return { kind: 'destination-lost', stage: 'rtmp', message };
    }
    if (now - lastMediaFlowAt >= MEDIA_FLOWED_WITHIN_MS)
      return { ...CONNECTION_LOST, message: `The connection to VarNelo stayed down for ${seconds}s.` };
    // Clearing the entry starts the grace time anew. If the socket is still down, the next tick
    // sets it again, so the media flow is judged again about 9 seconds from now.
    timers.set('socket', false, now);
    addLog('[stream] media socket down but the picture is still flowing; not replacing the broadcast');
    return undefined;
  };

  const judgeFrames = (now: number): BroadcastFailure | undefined => {
    const verdict = detector.check(now);
    // Logs each change of the decision at once, and an unchanged one once a minute.
    if (verdict.decision !== logged.decision || now - logged.at >= WATCHDOG_PERF_LOG_MS) {
      logged = { at: now, decision: verdict.decision };
      const signal = verdict.decision === 'healthy' ? 'programFrame' : 'none';
      addLog(
        `[watchdog] decision=${verdict.decision} blockingSignal=${signal} ${describeVerdict(verdict)}${describeHeap()}`,
      );
    }
    if (verdict.decision !== 'stall') return undefined;
    addLog(
      `[watchdog] FINAL STALL - all production signals stale. ${describeVerdict(verdict)} watchdogDecision=stall watchdogBlockingSignal=none.`,
    );
    // Frames also stop counting when the connection is down or samples go unanswered, so the
    // pipeline is blamed only if both are fine.
    return connection === 'connected' && isServerHeard ? STALLED : CONNECTION_LOST;
  };

  const tick = () => {
    const now = performance.now();
    // `disconnected` does not start the timer, because WebRTC can recover from it by itself.
    timers.set('connection', connection === 'failed' || connection === 'closed', now);
    timers.set('socket', store.getState().chatSocketStatus !== 'connected', now);
    timers.set('destinations', destinations.areAllOffline(), now);
    destinations.pollDestinationReconnects(now);
    // `judgeFrames` runs even if a timer has already failed, because the detector takes a long gap
    // between checks for a blocked page. The first failure wins: timers in the order of
    // `GRACE_MS`, then the frames.
    const failures = [...timers.poll(now).map(({ key, badForMs }) => judgeTimer(key, badForMs, now)), judgeFrames(now)];
    const failure = failures.find(Boolean);
    if (failure) onFailure(failure);
  };
  const timer = setInterval(tick, VERO_STALL_TICK_MS);
  given.signal.addEventListener('abort', () => clearInterval(timer));

  return {
    onDestinations: destinations.report,
    applyDestinationChanges: destinations.applyChanges,
    onConnectionState: (state: RTCPeerConnectionState) => {
      connection = state;
    },
    onSample: ({ framesOut, isAnswered, isFlowing }: PublisherSample) => {
      isServerHeard = isAnswered;
      // Without an answer, neither the frame count nor the flow time moves on. After 5 seconds of
      // this, an expired socket timer counts as a lost connection.
      if (!isAnswered) return;
      detector.record(framesOut, performance.now());
      if (isFlowing) lastMediaFlowAt = performance.now();
    },
  };
};
export type VeroWatchdog = ReturnType<typeof runVeroWatchdog>;
