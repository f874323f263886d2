import type { WhipIngest } from '../../../../bridge/broadcast/stream';
import type { Program } from '../../program';
import type { Sound } from '../../sound';
import { publishWhip, type StatsEntry, type WhipPublication } from '../../webrtc';
import type { StreamHost } from '../studioAccess';
import { hostSignaling } from './hostSignaling';
import { limitedIngest, type SentSettings } from './ingestSettings';
import { type PublisherSample, startPublisherMeter } from './publisherMeter';

/** Where picture and sound come from. Each call makes a view of its own, which its caller ends. */
export type ProgramOutput = Pick<Program, 'createBroadcastRenderer'> & Pick<Sound, 'tapMaster' | 'carriesSound'>;

type ProgramRequest = {
  ingest: WhipIngest;
  /** What is sent, as far as the ingest takes it. */
  settings: SentSettings;
  onSample: (sample: PublisherSample) => void;
  onConnectionState: (state: RTCPeerConnectionState) => void;
};

export type ProgramPublisher = {
  /** The media server has taken the offer. */
  started: Promise<void>;
  /** Nothing leaves from the moment of the call; the promise is the server's hearing of it. Never fails. */
  stop: () => Promise<void>;
};

type Given = { output: ProgramOutput; host: StreamHost; addLog: (line: string) => void };

/** Carries the program and the master mix to a media server. It can be stopped at any point of its start. */
export const startProgramPublisher = (
  { output, host, addLog }: Given,
  { ingest, settings, onSample, onConnectionState }: ProgramRequest,
): ProgramPublisher => {
  const running = new AbortController();
  const atStop = (release: () => void) => running.signal.addEventListener('abort', release);
  let publication: WhipPublication | undefined;

  const start = async () => {
    const { width, height, fps, videoBitrate } = settings;
    const renderer = output.createBroadcastRenderer({ width, height, fps });
    atStop(renderer.stop);
    if (renderer.track.readyState !== 'live') throw new Error('The live picture could not be started.');
    renderer.track.contentHint = 'motion';
    renderer.onTrackReplaced((track) => {
      track.contentHint = 'motion';
      const sender = publication?.peer.getSenders().find((other) => other.track?.kind === 'video');
      sender
        ?.replaceTrack(track)
        .catch((failure) => addLog(`[webrtc] the new picture is not sent: ${failure.message}`));
    });
    const tap = output.tapMaster('webrtc-owner-whip');
    atStop(tap.dispose);
    if (tap.track.readyState !== 'live') throw new Error('Publisher audio tap did not produce a live audio track.');
    tap.track.contentHint = 'music';

    addLog(`[webrtc] publishing Vero output via WHIP at ${width}x${height}/${fps}fps target=${videoBitrate}kbps.`);
    const published = await publishWhip(
      limitedIngest(ingest, settings),
      {
        stream: new MediaStream([renderer.track, tap.track]),
        tuneAnswerOpus: true,
        preferHardwareH264: true,
        // A picture that changes its size breaks most RTMP receivers.
        degradationPreference: ingest.video?.degradationPreference ?? 'maintain-resolution',
        signal: running.signal,
        onEncodingWarning: (warning) => addLog(`[publisher] ${warning}`),
        onConnectionStateChange: (state) => {
          addLog(`[webrtc] WHIP connection state=${state}`);
          onConnectionState(state);
        },
      },
      hostSignaling(host, ingest.authorization),
    );
    if (running.signal.aborted) return published.stop();
    publication = published;
    // Asked only now: the tap has woken the engine, which takes a moment.
    if (!tap.isRunning() && output.carriesSound()) throw new Error('Studio could not start the audio engine.');
    const onPictureSent = (entry: StatsEntry) => renderer.recordSent(entry, videoBitrate);
    atStop(startPublisherMeter({ publication, settings, onPictureSent, onSample, addLog }));
  };

  return {
    started: start(),
    stop: async () => {
      const ending = publication;
      publication = undefined;
      running.abort();
      await ending?.stop();
    },
  };
};
