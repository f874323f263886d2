/**
 * Signaling for sending and receiving: posts an offer. The answer names a resource; deleting it ends the connection.
 */

import type { IngestAuthorization } from '../../../bridge/broadcast/stream';
import { SERVER_COMPAT_APP_VERSION } from '../../config/serverEnvironment';
import { SilentServer } from './silence';

type SignalingRequest = {
  method: 'POST' | 'DELETE';
  headers: Record<string, string>;
  body?: string;
  signal?: AbortSignal;
};

/** Replaces the browser's own functions. */
export type SignalingTransport = {
  fetch?: (url: string, request: SignalingRequest) => Promise<Response>;
  createPeerConnection?: (configuration: RTCConfiguration) => RTCPeerConnection;
};

const SDP = 'application/sdp';
const REACHED_WITHIN_MS = 8000;
const REMOVED_WITHIN_MS = 5000;

export const boundedTimeout = (timeoutMs: number | undefined): number =>
  Math.min(30_000, Math.max(1000, timeoutMs || 10_000));

export const reasonOf = (failure: unknown): string => (failure instanceof Error && failure.message) || 'unknown';

export const createPeer = (iceServers: RTCIceServer[] | undefined, transport: SignalingTransport) => {
  const configuration = { iceServers: iceServers ?? [] };
  return transport.createPeerConnection?.(configuration) ?? new RTCPeerConnection(configuration);
};

/**
 * Before these requests, a browser asks the server whether the page may send them. It does not abort that question with
 * the request. While the network is away, six such questions would keep all of the browser's connections to the server,
 * for a minute after the network is back. So find out first whether the server can be reached.
 */
const fetchWhenReached = async (url: string, request: SignalingRequest): Promise<Response> => {
  const limit = AbortSignal.timeout(REACHED_WITHIN_MS);
  const signal = request.signal ? AbortSignal.any([request.signal, limit]) : limit;
  const fail = () => {
    throw new SilentServer('The media server does not answer.');
  };
  // It can also fail at a server that answers: many forbid other sites' pages to load anything without asking.
  await fetch(url, { method: 'HEAD', mode: 'no-cors', cache: 'no-store', signal }).catch(
    () => signal.aborted && fail(),
  );
  return fetch(url, request).catch(fail);
};

export const createSignaling = ({ scheme, token }: IngestAuthorization, transport: SignalingTransport) => {
  const send = transport.fetch ?? fetchWhenReached;
  const headers = { 'x-app-version': SERVER_COMPAT_APP_VERSION, Authorization: `${scheme || 'Bearer'} ${token}` };
  return {
    post: async (url: string, offer: string, signal?: AbortSignal) => {
      const sdpHeaders = { ...headers, Accept: SDP, 'Content-Type': SDP };
      const request = { headers: sdpHeaders, body: offer, ...(signal && { signal }) };
      const response = await send(url, { method: 'POST', ...request });
      const { ok, status } = response;
      return { ok, status, body: await response.text(), location: response.headers.get('location') };
    },
    /** Never fails: the server also ends a connection on which nothing arrives. */
    remove: async (url: string, more: Record<string, string> = {}): Promise<void> => {
      const signal = AbortSignal.timeout(REMOVED_WITHIN_MS);
      await send(url, { method: 'DELETE', headers: { ...headers, ...more }, signal }).catch(() => {});
    },
  };
};
