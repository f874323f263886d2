import type { ContributionRecord } from '../../../bridge/production';
import type { WhipIngest } from '../../../bridge/stream';
import { within } from '../broadcast';
import { type AskProduction, type Guests, wordsOf } from '../guests';
import type { RunningAttempt, Store, StudioState } from '../runtime';
import { type EndReason, reasonInAnswer, reasonInRefusal } from './endReason';
import { createSending, type SendingMeans } from './sending';
import { contributionSettings, contributorMetrics } from './sentFigures';
import { patchSession } from './session';

const REPORT_EVERY_MS = 2000;
/** The next report may get through where this one hangs. */
const ANSWERED_WITHIN_MS = 5000;
const GIVEN_UP = 'The contribution could not reconnect. Your sources remain available; retry or leave the production.';

export type Joined = { contribution: ContributionRecord; ingest: WhipIngest };

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  means: SendingMeans;
  token: () => string;
  followRoom: Guests['followRoom'];
  /** The service has ended it. */
  onEnded: (reason: EndReason) => void;
  addLog: (line: string) => void;
};

const isMutedByHost = ({ remoteAudioMuted, controls }: ContributionRecord): boolean =>
  remoteAudioMuted ?? controls?.audioMuted ?? false;

/**
 * Sends to the production, and tells it every two seconds how that goes. The answers, and nothing else, say what the host
 * does with it: whether it is shown or muted, and when it is over.
 */
export const runContribution = (given: Given, attempt: RunningAttempt, { contribution, ingest }: Joined) => {
  const { store, ask, addLog } = given;
  const sending = createSending(given.means);
  const { signal } = attempt;
  const { id: contributionId } = contribution;
  const session = () => store.getState().contributorSession;
  let isMuted = false;

  const take = (told: ContributionRecord) => {
    const { tallyState = session().tallyState } = told;
    if (tallyState !== session().tallyState) patchSession(store, { tallyState });
    if (isMutedByHost(told) === isMuted) return;
    isMuted = !isMuted;
    sending.setMuted(isMuted);
    addLog(`[contributor] host audio control changed to ${isMuted ? 'muted' : 'unmuted'}.`);
  };
  const status = () => {
    const { phase } = session();
    if (phase === 'vero') return isMuted ? 'muted' : 'vero';
    return phase === 'error' ? 'disconnected' : 'connecting';
  };

  let nextReport: ReturnType<typeof setTimeout> | undefined;
  let isReporting = false;
  let isDue = false;
  let problem = '';
  const report = async () => {
    clearTimeout(nextReport);
    isDue = isReporting;
    if (isReporting || signal.aborted) return;
    isReporting = true;
    try {
      const { metrics } = session();
      const request = { contributionId, status: status(), ...(metrics && { metrics }) };
      const answer = await attempt.during(within(ANSWERED_WITHIN_MS, ask('heartbeatContribution', request)));
      if (!answer) throw new Error('The service does not answer.');
      problem = '';
      const reason = reasonInAnswer(answer.contribution);
      if (reason) return given.onEnded(reason);
      take(answer.contribution);
    } catch (failure) {
      if (signal.aborted) return;
      const reason = reasonInRefusal(failure);
      if (reason) return given.onEnded(reason);
      // Until the service itself ends it, the part goes on: picture and sound need no answer.
      const words = wordsOf(failure, 'production API unavailable');
      if (words !== problem) addLog(`[contributor] heartbeat failed: ${words}`);
      problem = words;
    } finally {
      isReporting = false;
    }
    if (isDue) return report();
    nextReport = setTimeout(report, REPORT_EVERY_MS);
  };

  const leaveRoom = given.followRoom({ contributionId }, given.token(), {
    changed: (kind) => {
      if (kind === 'room' || kind === 'all') void report();
    },
    liveness: () => {},
  });
  signal.addEventListener('abort', () => {
    clearTimeout(nextReport);
    leaveRoom();
  });

  const send = () =>
    sending.start({
      ended: signal,
      ingest,
      settings: () => contributionSettings(ingest, store.getState().quality),
      onConnected: () => {
        patchSession(store, {
          ...{ phase: 'vero', retryAttempt: 0, message: '' },
          startedAt: session().startedAt ?? Date.now(),
        });
        void report();
      },
      onLost: (reason, retryAttempt) =>
        patchSession(store, { phase: 'recovering', retryAttempt, message: `${reason} Reconnecting automatically.` }),
      onGivenUp: (reason) => {
        addLog(`[contributor] recovery exhausted: ${reason}`);
        patchSession(store, { phase: 'error', message: GIVEN_UP });
        void report();
      },
      onSample: (sample) => patchSession(store, { metrics: contributorMetrics(sample) }),
    });

  take(contribution);
  send();
  void report();
  return {
    contributionId,
    retry: () => {
      if (session().phase !== 'error') return;
      patchSession(store, { phase: 'recovering', retryAttempt: 1, message: 'Reconnecting to the production.' });
      send();
    },
  };
};
export type Contribution = ReturnType<typeof runContribution>;
