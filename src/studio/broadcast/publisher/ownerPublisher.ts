import type { StreamQuality } from '../../../../bridge/broadcastSetup';
import type { WhipIngest } from '../../../../bridge/stream';
import type { Program } from '../../program';
import type { OutputQuality } from '../../scenes';
import type { Sound } from '../../sound';
import { publishWhip, type StatsEntry, type WhipPublication } from '../../webrtc';
import type { StreamHost } from '../studioAccess';
import { hostSignaling } from './hostSignaling';
import { applyIngestCapabilities, limitedIngest } from './ingestSettings';
import { type PublisherSample, startPublisherMeter } from './publisherMeter';

/** Where picture and sound come from. Each call makes a view of its own, which its caller ends. */
export type ProgramOutput = Pick<Program, 'createBroadcastRenderer'> & Pick<Sound, 'tapMaster' | 'carriesSound'>;

export type PublisherRequest = {
  ingest: WhipIngest;
  quality: OutputQuality;
  onSample: (sample: PublisherSample) => void;
  onConnectionState: (state: RTCPeerConnectionState) => void;
};

export type OwnerPublisher = {
  /** The media server has taken the offer. */
  started: Promise<void>;
  /** Nothing leaves from the moment of the call; the promise is the server's hearing of it. Never fails. */
  stop: () => Promise<void>;
};

const describeQuality = ({ resolution, fps, videoBitrate, audioBitrate }: StreamQuality) =>
  `${resolution}/${fps}fps/${videoBitrate}kbps video/${audioBitrate}kbps audio`;

type Given = { output: ProgramOutput; host: StreamHost; addLog: (line: string) => void };

/** Carries the program and the master mix to the media server. It can be stopped at any point of its start. */
export const startOwnerWebrtcProgramPublisher = (
  { output, host, addLog }: Given,
  { ingest, quality, onSample, onConnectionState }: PublisherRequest,
): OwnerPublisher => {
  const running = new AbortController();
  const atStop = (release: () => void) => running.signal.addEventListener('abort', release);
  let publication: WhipPublication | undefined;

  const start = async () => {
    const settings = applyIngestCapabilities(quality, ingest);
    const { width, height, fps, videoBitrate, limitations } = settings;
    if (limitations.length > 0)
      addLog(
        `[publisher] Requested ${describeQuality(quality)}; effective ingest is ${describeQuality(settings)} (${limitations.join(', ')}).`,
      );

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
