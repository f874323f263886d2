/*
 * Opens a connection to an RTMP server, and closes it as soon as the outcome is known. An address
 * that cannot be parsed is refused before anything is opened. After that, the connection, an error
 * and a timer compete: the first one decides the result, and later ones change nothing. The
 * connecting functions and the clock can be replaced through the options.
 */
import { connect as connectTcp, type Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';
import type { RtmpProbeResult } from '../../bridge/app/network';
import { connectionFailureText } from './connectionFailure';

type Endpoint = { host: string; port: number; secure: boolean };
type Connect = (endpoint: Endpoint, connected: () => void) => Socket;

const DEFAULT_TIMEOUT_MS = 4000;
const SHORTEST_MS = 500;
const LONGEST_MS = 10_000;

export const parseRtmpEndpoint = (input: unknown): ({ ok: true } & Endpoint) | { ok: false; message: string } => {
  // A missing value becomes empty text, which is then refused as an invalid URL.
  const text = String(input ?? '').trim();
  const refused = (message: string) => ({ ok: false as const, message });
  if (!URL.canParse(text)) return refused('Enter a valid RTMP or RTMPS server URL.');
  const { protocol, hostname, port } = new URL(text);
  if (protocol !== 'rtmp:' && protocol !== 'rtmps:')
    return refused('The server URL must start with rtmp:// or rtmps://.');
  if (!hostname) return refused('The RTMP server host is missing.');
  const secure = protocol === 'rtmps:';
  // In a URL, an IPv6 address is in brackets. They are not part of the address.
  const host = hostname.replace(/^\[(.*)\]$/, '$1');
  // Without a port the text is empty, and its number is 0, just as for ":0". Both take the
  // default.
  return { ok: true, host, port: Number(port) || (secure ? 443 : 1935), secure };
};

const plainConnection: Connect = ({ host, port }, connected) => connectTcp({ host, port }, connected);
const secureConnection: Connect = ({ host, port }, connected) =>
  connectTls({ host, port, servername: /^[\d.]+$|:/.test(host) ? '' : host }, connected);

type Options = { timeoutMs?: number; now?: () => number; connectTcp?: Connect; connectTls?: Connect };

/** Checks whether a server can be reached. No data is sent, so the stream key does not leave the computer. */
export const probeRtmpEndpoint = async (input: unknown, options: Options = {}): Promise<RtmpProbeResult> => {
  const {
    now = Date.now,
    connectTcp: connectPlain = plainConnection,
    connectTls: connectSecure = secureConnection,
  } = options;
  const understood = parseRtmpEndpoint(input);
  if (!understood.ok) return understood;
  const { ok: _understood, ...endpoint } = understood;
  // A missing limit, 0 or NaN gives 4000. Other values are moved into the range: 1 becomes 500,
  // and 20000 becomes 10000.
  const timeoutMs = Math.min(LONGEST_MS, Math.max(SHORTEST_MS, Number(options.timeoutMs) || DEFAULT_TIMEOUT_MS));
  const startedAt = now();

  return new Promise((resolve) => {
    // Stays undefined if connecting throws, so there may be nothing to destroy.
    let socket: Socket | undefined;
    const settle = (result: RtmpProbeResult) => {
      resolve(result);
      clearTimeout(timer);
      socket?.destroy();
    };
    const failed = (message: string) => settle({ ok: false, ...endpoint, message });
    // A separate timer, because the socket's own timeout starts only with its first activity. A slow name lookup would
    // not be limited.
    const timer = setTimeout(() => failed(`Connection timed out after ${timeoutMs} ms.`), timeoutMs);
    const connectionFailed = (failure: unknown) =>
      failed(connectionFailureText(failure) || 'The RTMP server could not be reached.');
    try {
      // Comes after the timer is set. If this throws, the failure handler clears that timer at
      // once, and it must exist by then.
      const connect = endpoint.secure ? connectSecure : connectPlain;
      socket = connect(endpoint, () => settle({ ok: true, ...endpoint, latencyMs: Math.max(0, now() - startedAt) }));
      // Node reports connection errors in a later step, so listening now is early enough. Without
      // a listener, an error would end the process.
      socket.on('error', connectionFailed);
    } catch (failure) {
      connectionFailed(failure);
    }
  });
};
