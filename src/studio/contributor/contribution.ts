import type { WhipIngest } from '../../../bridge/broadcast/stream';
import type { ContributionRecord, ProductionRecord } from '../../../bridge/guests/production';
import type { AskProduction, Guests } from '../guests';
import { patch, type RunningAttempt, type Store, type StudioState } from '../runtime';
import type { EndReason } from './endReason';
import { keepReporting } from './reports';
import { createSending, type SendingMeans } from './sending';
import { contributionSettings, contributorMetrics } from './sentFigures';
import { patchSession } from './session';

const GIVEN_UP = 'The contribution could not reconnect. Your sources remain available; retry or leave the production.';

export type Joined = { contribution: ContributionRecord; ingest: WhipIngest };

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  means: SendingMeans;
  token: () => string;
  followRoom: Guests['followRoom'];
  /** Called when the service has ended Studio's part in the show. */
  onEnded: (reason: EndReason) => void;
  addLog: (line: string) => void;
};

const isMutedByHost = ({ remoteAudioMuted, controls }: ContributionRecord): boolean =>
  remoteAudioMuted ?? controls?.audioMuted ?? false;

/**
 * Sends the program to a production, and reports the figures every two seconds. Only the answers to these reports say
 * whether the host shows or mutes it, and when it has ended.
 */
export const runContribution = (given: Given, attempt: RunningAttempt, { contribution, ingest }: Joined) => {
  const { store, ask, addLog } = given;
  const sending = createSending(given.means);
  const { signal } = attempt;
  const { id: contributionId } = contribution;
  const session = () => store.getState().contributorSession;
  let isMuted = false;

  const take = (told: ContributionRecord, production?: ProductionRecord) => {
    const { tallyState = session().tallyState, admissionStatus, controls } = told;
    const decided = {
      tallyState,
      isWaitingAtDoor: admissionStatus === 'pending',
      isMutedByHost: isMutedByHost(told),
      isCameraHeld: controls?.videoMuted === true,
      isHostLive: production ? production.status === 'vero' : session().isHostLive,
    };
    const names = Object.keys(decided) as (keyof typeof decided)[];
    if (names.some((name) => decided[name] !== session()[name])) patchSession(store, decided);
    if (isMutedByHost(told) === isMuted) return;
    isMuted = !isMuted;
    sending.setMuted(isMuted);
    // The host sees whether Studio is muted only by its reports.
    report();
    addLog(`[contributor] host audio control changed to ${isMuted ? 'muted' : 'unmuted'}.`);
  };
  const report = keepReporting({
    store,
    ask,
    attempt,
    contributionId,
    onEnded: given.onEnded,
    addLog,
    isMuted: () => isMuted,
    onTold: take,
  });
  const leaveRoom = given.followRoom({ contributionId }, given.token(), {
    changed: (kind) => {
      if (kind === 'room' || kind === 'all') report();
    },
    liveness: () => {},
  });
  signal.addEventListener('abort', leaveRoom);

  const send = () =>
    sending.start({
      ended: signal,
      // The host's Studio takes a picture of any size, so a weak line makes it smaller, not jerky.
      ingest: { ...ingest, video: { degradationPreference: 'maintain-framerate', ...ingest.video } },
      settings: () => contributionSettings(ingest, store.getState().quality),
      onConnected: () => {
        patchSession(store, { phase: 'vero', retryAttempt: 0, message: '' });
        report();
      },
      onLost: (reason, retryAttempt) => {
        patchSession(store, { phase: 'recovering', retryAttempt, message: `${reason} Reconnecting automatically.` });
        // The old figures no longer apply, neither for the operator nor for the host.
        patch(store, { contributorMetrics: null });
      },
      onGivenUp: (reason) => {
        addLog(`[contributor] recovery exhausted: ${reason}`);
        patchSession(store, { phase: 'error', message: GIVEN_UP });
        report();
      },
      onSample: (sample) => patch(store, { contributorMetrics: contributorMetrics(sample) }),
    });

  take(contribution);
  send();
  report();
  return {
    retry: () => {
      if (session().phase !== 'error') return;
      patchSession(store, { phase: 'recovering', retryAttempt: 1, message: 'Reconnecting to the production.' });
      send();
    },
  };
};
export type Contribution = ReturnType<typeof runContribution>;
