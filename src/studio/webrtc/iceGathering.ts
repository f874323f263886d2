/**
 * Decides when an offer has enough ICE candidates to be sent, instead of always waiting until the
 * browser has finished gathering. A timer and two events of the connection feed one local record,
 * whose flags only ever turn on, and each report is followed by a check of that record against the
 * elapsed time. The first check that succeeds removes the timer and the listeners and resolves the
 * promise.
 */
const POLL_EVERY_MS = 100;
const AFTER_REFLEXIVE_MS = 300;
const ANY_CANDIDATE_AFTER_MS = 2000;

type Gathered = { isComplete: boolean; hasAny: boolean; hasRelay: boolean; reflexiveAtMs?: number };

/** Stops waiting once there is a usable candidate, so that a slow network interface does not delay a broadcast. */
export const iceGatheringGoodEnough = (gathered: Gathered, elapsedMs: number, timeoutMs: number): boolean =>
  gathered.isComplete ||
  gathered.hasRelay ||
  elapsedMs >= timeoutMs ||
  elapsedMs - (gathered.reflexiveAtMs ?? elapsedMs) >= AFTER_REFLEXIVE_MS ||
  (gathered.hasAny && elapsedMs >= ANY_CANDIDATE_AFTER_MS);

/** Never fails: after the timeout, the offer contains the candidates found so far. */
export const waitForIceGathering = (peer: RTCPeerConnection, timeoutMs: number): Promise<void> =>
  new Promise((resolve) => {
    const startedAt = performance.now();
    const gathered: Gathered = { isComplete: false, hasAny: false, hasRelay: false };
    const listening = new AbortController();

    const note = (candidates: string) => {
      const elapsedMs = performance.now() - startedAt;
      gathered.isComplete ||= peer.iceGatheringState === 'complete';
      gathered.hasAny ||= candidates.includes('candidate:');
      gathered.hasRelay ||= candidates.includes(' typ relay');
      // Only the first reflexive candidate sets the time: found at 400 ms, it lets the wait end
      // from 700 ms on, however many follow.
      if (candidates.includes(' typ srflx')) gathered.reflexiveAtMs ??= elapsedMs;
      if (!iceGatheringGoodEnough(gathered, elapsedMs, timeoutMs)) return;
      clearInterval(timer);
      listening.abort();
      resolve();
    };
    const poll = () => note(peer.localDescription?.sdp ?? '');
    const onCandidate = ({ candidate }: RTCPeerConnectionIceEvent) => {
      gathered.isComplete ||= candidate === null;
      note(candidate?.candidate ?? '');
    };

    const timer = setInterval(poll, POLL_EVERY_MS);
    peer.addEventListener('icecandidate', onCandidate, listening);
    peer.addEventListener('icegatheringstatechange', poll, listening);
    // Must come after the timer is assigned, because this first check can already succeed and then
    // clears it.
    poll();
  });
