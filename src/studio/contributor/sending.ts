import type { WhipIngest } from '../../../bridge/broadcast/stream';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { ProgramOutput, PublisherSample, startProgramPublisher } from '../broadcast';
import { keepConnected } from '../guests';
import { createAttempt } from '../runtime';
import { SilentServer } from '../webrtc';
import type { contributionSettings } from './sentFigures';

const PAUSES_MS = [1000, 3000, 7000] as const;
export const MOST_ATTEMPTS = PAUSES_MS.length;
/** A network that drops for a moment often recovers within this time. */
const LOST_AFTER_MS = 1000;

export type SendingMeans = {
  output: ProgramOutput;
  publish: typeof startProgramPublisher;
  host: NonNullable<VarNeloBridge['stream']>;
  addLog: (line: string) => void;
};

type Line = {
  /** Aborted when Studio's part in the show ends. */
  ended: AbortSignal;
  ingest: WhipIngest;
  settings: () => ReturnType<typeof contributionSettings>;
  onConnected: () => void;
  /** `attempt` is the number of the next attempt. Attempts without an answer from the server do not count. */
  onLost: (reason: string, attempt: number) => void;
  onGivenUp: (reason: string) => void;
  onSample: (sample: PublisherSample) => void;
};

/** Resolves `isConnected` when media can flow, and calls `lost` when the connection fails. */
const watchConnection = (signal: AbortSignal, lost: (reason: string) => void) => {
  let grace: ReturnType<typeof setTimeout> | undefined;
  let connected = () => {};
  const isConnected = new Promise<void>((resolve) => {
    connected = resolve;
  });
  signal.addEventListener('abort', () => clearTimeout(grace));
  return {
    isConnected,
    onState: (state: RTCPeerConnectionState) => {
      clearTimeout(grace);
      if (state === 'connected') connected();
      if (state === 'failed') lost('Contribution connection failed.');
      if (state === 'disconnected') grace = setTimeout(lost, LOST_AFTER_MS, 'Contribution connection disconnected.');
    },
  };
};

/** Sends the program to a production, and connects again when the connection is lost. */
export const createSending = ({ output, publish, host, addLog }: SendingMeans) => {
  let isMuted = false;
  let sound: MediaStreamTrack | undefined;
  const muteSound = () => {
    // Send silence on the same connection. A new connection would interrupt the picture in the host's show.
    if (sound) sound.enabled = !isMuted;
  };
  const muted: ProgramOutput = {
    ...output,
    tapMaster: () => {
      const tap = output.tapMaster('webrtc-contribution-whip');
      sound = tap.track;
      muteSound();
      return tap;
    },
  };

  const start = ({ ended, ingest, settings, onConnected, onLost, onGivenUp, onSample }: Line) => {
    const line = createAttempt(ended);
    let counted = 0;
    /** Whether the media server has answered in this attempt. */
    let isAnswered = false;
    void keepConnected({
      ended: line.signal,
      pauseMsAfter: (failures) => PAUSES_MS[failures - 1] ?? Math.max(...PAUSES_MS),
      connect: async ({ signal, lost }) => {
        isAnswered = false;
        const connection = watchConnection(signal, lost);
        const publisher = publish(
          { output: muted, host, addLog },
          { ingest, settings: settings(), onSample, onConnectionState: connection.onState },
        );
        signal.addEventListener('abort', publisher.stop);
        await publisher.started;
        isAnswered = true;
        // The server has accepted the offer, but a firewall may still block the media.
        await connection.isConnected;
        counted = 0;
        onConnected();
      },
      onLost: (reason) => onLost(reason, 1),
      onFailure: (reason, pauseMs, _failures, failure) => {
        if (isAnswered || !(failure instanceof SilentServer)) counted += 1;
        if (counted >= MOST_ATTEMPTS) {
          line.end();
          onGivenUp(reason);
          return;
        }
        addLog(`[contributor] recovery attempt ${counted + 1}/${MOST_ATTEMPTS} scheduled in ${pauseMs}ms.`);
        onLost(reason, counted + 1);
      },
    });
  };

  return {
    start,
    setMuted: (next: boolean) => {
      isMuted = next;
      muteSound();
    },
  };
};
