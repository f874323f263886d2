/*
 * Puts a final broadcast failure, the stream quality and the recent recovery events into one text
 * of labelled lines. `giveUp` in `recovery.ts` calls it after building the failure and stores the
 * text beside it. Nothing is stripped from the texts here: the caller passes the finished report
 * through `withoutStreamKeys`, and any other caller would have to do the same.
 */
import type { TerminalBroadcastFailure } from '../../runtime';
import type { OutputQuality } from '../../scenes';

/**
 * Takes the newest lines but keeps their order: of 55 events, the report shows the 16th to the
 * 55th.
 */
const REPORTED_EVENTS = 40;

type Given = {
  failure: TerminalBroadcastFailure;
  reasonCode: string;
  uptimeSeconds: number;
  quality: OutputQuality;
  generation: number;
  /** The oldest first. */
  events: readonly string[];
};

/** The report that an operator sends to support. It contains only the names of the destinations, never their keys. */
export const formatBroadcastDiagnosticReport = ({ failure, quality, generation, ...given }: Given): string => {
  const { mode, resolution, fps, videoBitrate } = quality;
  // Generation 3 reads `2->3`; generation 1 has no predecessor and reads `1`.
  const previous = generation > 1 ? `${generation - 1}->` : '';
  return [
    '=== VarNelo Broadcast Diagnostic Report ===',
    `reasonCode: ${given.reasonCode}`,
    'recoverable: true',
    `terminalReason: ${failure.technicalReason}`,
    `userReason: ${failure.userReason}`,
    `failureStage: ${failure.stage}`,
    `recoveryAttempts: ${failure.attempts}/${failure.maxAttempts}`,
    `destinations: ${failure.destinations.join(', ') || 'none'}`,
    'sourcesPreserved: true mixerPreserved: true layoutPreserved: true',
    `uptimeSec: ${given.uptimeSeconds} mode: ${mode}/${resolution}@${fps} resolution: ${resolution} fps: ${fps} bitrateKbps: ${videoBitrate}`,
    `mediaSessionGeneration: ${previous}${generation} ffmpegGeneration: ${generation}`,
    '--- recent recovery events ---',
    ...given.events.slice(-REPORTED_EVENTS),
  ].join('\n');
};
