/*
 * Decides whether this client can publish by WHIP, and words the reason if it cannot. Detection
 * runs once per call and yields plain data, which the start reads later without touching the
 * browser again.
 */
import type { StudioRuntime } from '../../../config/studioRuntime';
import type { StreamHost } from '../studioAccess';

type Scope = { RTCPeerConnection?: unknown; HTMLCanvasElement?: { prototype: { captureStream?: unknown } } };
export type IngestCapabilities = { runtime: StudioRuntime; whip: boolean };

/**
 * The scope is passed in, so the check does not depend on real globals. All three must be
 * functions: the host's call that creates the session, the peer connection, and the canvas
 * capture. One missing part makes `whip` false.
 */
export const detectIngestCapabilities = (
  runtime: StudioRuntime,
  host: StreamHost,
  scope: Scope,
): IngestCapabilities => ({
  runtime,
  whip: [host.createWebrtcOwnerIngest, scope.RTCPeerConnection, scope.HTMLCanvasElement?.prototype.captureStream].every(
    (needed) => typeof needed === 'function',
  ),
});

/** The program leaves by WHIP only. Tells the operator why they cannot go live where WHIP is missing. */
export const missingTransportReason = ({ runtime, whip }: IngestCapabilities): string | undefined => {
  if (whip) return undefined;
  return runtime === 'desktop'
    ? 'Going live is not available in this version of Studio.'
    : 'This browser cannot go live. Use a current version of Chrome or Edge, or VarNelo Studio for desktop.';
};
