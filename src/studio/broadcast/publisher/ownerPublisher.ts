/*
 * Fits the operator's quality to the ingest, then starts the program publisher with the result. If
 * anything had to be lowered, the log shows the requested and the effective quality side by side
 * with the reasons. The publisher is handed back as it is, so the caller waits for its start and
 * stops it directly.
 */
import type { StreamQuality } from '../../../../bridge/broadcast/broadcastSetup';
import type { WhipIngest } from '../../../../bridge/broadcast/stream';
import type { OutputQuality } from '../../scenes';
import { applyIngestCapabilities } from './ingestSettings';
import { type ProgramPublisher, startProgramPublisher } from './programPublisher';
import type { PublisherSample } from './publisherMeter';

export type PublisherRequest = {
  /**
   * Used twice: its limits shape the settings, and it is then passed on as the target.
   */
  ingest: WhipIngest;
  quality: OutputQuality;
  onSample: (sample: PublisherSample) => void;
  onConnectionState: (state: RTCPeerConnectionState) => void;
};

const describeQuality = ({ resolution, fps, videoBitrate, audioBitrate }: StreamQuality) =>
  `${resolution}/${fps}fps/${videoBitrate}kbps video/${audioBitrate}kbps audio`;

/** Sends the program in the operator's quality, or in the best that the media server accepts. */
export const startOwnerWebrtcProgramPublisher = (
  given: Parameters<typeof startProgramPublisher>[0],
  { quality, ...request }: PublisherRequest,
): ProgramPublisher => {
  const settings = applyIngestCapabilities(quality, request.ingest);
  if (settings.limitations.length > 0)
    given.addLog(
      `[publisher] Requested ${describeQuality(quality)}; effective ingest is ${describeQuality(settings)} (${settings.limitations.join(', ')}).`,
    );
  return startProgramPublisher(given, { ...request, settings, needsBoth: true });
};
