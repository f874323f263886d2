import type { WhipIngest } from '../../../../bridge/broadcast/stream';
import type { Program } from '../../program';
import type { Sound } from '../../sound';
import { applySenderEncodingLimits, publishWhip, type StatsEntry, type WhipPublication } from '../../webrtc';
import type { StreamHost } from '../studioAccess';
import { hostSignaling } from './hostSignaling';
import { limitedIngest, type SentSettings } from './ingestSettings';
import { type PublisherSample, startPublisherMeter } from './publisherMeter';
import { preferenceOnLine } from './slowLine';

/** Where picture and sound come from. Each call creates a new output, which the caller must stop. */
export type ProgramOutput = Pick<Program, 'createBroadcastRenderer'> & Pick<Sound, 'tapMaster' | 'carriesSound'>;

type ProgramRequest = {
  ingest: WhipIngest;
  needsBoth?: boolean;
  /** What the ingest accepts. */
  settings: SentSettings;
  onSample: (sample: PublisherSample) => void;
  onConnectionState: (state: RTCPeerConnectionState) => void;
};

export type ProgramPublisher = {
  /** Resolves when the media server has accepted the offer. */
  started: Promise<void>;
  /** Stops sending at once. Resolves when the server has been told, and never rejects. */
  stop: () => Promise<void>;
};

type Given = { output: ProgramOutput; host: StreamHost; addLog: (line: string) => void };

/** Sends the program and the master mix to a media server. It can be stopped at any time, even while it starts. */
export const startProgramPublisher = (
  { output, host, addLog }: Given,
  { ingest, needsBoth, settings, onSample, onConnectionState }: ProgramRequest,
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
    const pictureSender = () => publication?.peer.getSenders().find(({ track }) => track?.kind === 'video');
    renderer.onTrackReplaced((track) => {
      track.contentHint = 'motion';
      pictureSender()
        ?.replaceTrack(track)
        .catch((failure) => addLog(`[webrtc] the new picture is not sent: ${failure.message}`));
    });
    const tap = output.tapMaster('webrtc-owner-whip');
    atStop(tap.dispose);
    if (tap.track.readyState !== 'live') throw new Error('Publisher audio tap did not produce a live audio track.');
    tap.track.contentHint = 'music';

    addLog(`[webrtc] publishing Vero output via WHIP at ${width}x${height}/${fps}fps target=${videoBitrate}kbps.`);
    const asked = ingest.video?.degradationPreference;
    let kept = asked ?? 'maintain-resolution';
    const published = await publishWhip(
      limitedIngest(ingest, settings),
      {
        stream: new MediaStream([renderer.track, tap.track]),
        needsBoth,
        tuneAnswerOpus: true,
        preferHardwareH264: true,
        degradationPreference: kept,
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
    // Check this last: the tap has started the audio engine, which takes a moment.
    if (!tap.isRunning() && output.carriesSound()) throw new Error('Studio could not start the audio engine.');
    const followLine = (entry: StatsEntry) => {
      const sender = pictureSender();
      const next = preferenceOnLine(kept, entry, videoBitrate);
      if (!sender || next === kept) return;
      kept = next;
      applySenderEncodingLimits(sender, {
        maxBitrateKbps: videoBitrate,
        maxFramerate: fps,
        degradationPreference: next,
      }).then(
        () => addLog(`[webrtc] the line carries ${Math.round((entry.targetBitrate ?? 0) / 1000)} kbps: ${next}`),
        (failure) => addLog(`[webrtc] the picture does not follow the line: ${failure.message}`),
      );
    };
    const onPictureSent = (entry: StatsEntry) => {
      renderer.recordSent(entry, videoBitrate);
      // A media server that passes the picture on as it is asks for one size: most RTMP receivers break when it changes.
      if (!asked) followLine(entry);
    };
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
