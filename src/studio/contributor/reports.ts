import type { ContributionRecord, ProductionRecord } from '../../../bridge/guests/production';
import { within } from '../broadcast';
import { type AskProduction, wordsOf } from '../guests';
import type { RunningAttempt, Store, StudioState } from '../runtime';
import { type EndReason, reasonInAnswer, reasonInRefusal } from './endReason';

const REPORT_EVERY_MS = 2000;
/** After this time, send the next report, which may get through. */
const ANSWERED_WITHIN_MS = 5000;

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  attempt: RunningAttempt;
  contributionId: string;
  isMuted: () => boolean;
  /** Called with each answer. */
  onTold: (contribution: ContributionRecord, production?: ProductionRecord) => void;
  /** Called when the service has ended Studio's part in the show. */
  onEnded: (reason: EndReason) => void;
  addLog: (line: string) => void;
};

/** Sends a report every two seconds, and whenever the returned function is called. */
export const keepReporting = ({ store, ask, attempt, contributionId, isMuted, onTold, onEnded, addLog }: Given) => {
  const { signal } = attempt;
  let next: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let isDue = false;
  let problem = '';

  const send = async () => {
    const { contributorSession, contributorMetrics: metrics } = store.getState();
    const { phase } = contributorSession;
    const status = { vero: isMuted() ? 'muted' : 'vero', error: 'disconnected' }[phase as string] ?? 'connecting';
    const asked = ask('heartbeatContribution', { contributionId, status, ...(metrics && { metrics }) });
    const answer = await attempt.during(within(ANSWERED_WITHIN_MS, asked));
    if (!answer) throw new Error('The service does not answer.');
    problem = '';
    const reason = reasonInAnswer(answer.contribution);
    if (reason) onEnded(reason);
    else onTold(answer.contribution, answer.production);
  };
  const onFailure = (failure: unknown) => {
    if (signal.aborted) return;
    const reason = reasonInRefusal(failure);
    if (reason) return onEnded(reason);
    // Continue sending: picture and sound do not depend on these answers.
    const words = wordsOf(failure, 'production API unavailable');
    if (words !== problem) addLog(`[contributor] heartbeat failed: ${words}`);
    problem = words;
  };
  const report = async (): Promise<void> => {
    clearTimeout(next);
    isDue = isRunning;
    if (isRunning || signal.aborted) return;
    isRunning = true;
    await send().catch(onFailure);
    isRunning = false;
    if (isDue) return report();
    if (!signal.aborted) next = setTimeout(report, REPORT_EVERY_MS);
  };
  signal.addEventListener('abort', () => clearTimeout(next));
  return () => void report();
};
