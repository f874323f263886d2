/*
 * Relays the page's WebRTC offer, and the later removal of its resource, to the media server over
 * HTTP. `send` builds both requests: it checks the address, the authorization and, for an offer,
 * the SDP, and only then calls fetch. A failure in these steps does not reject; it becomes a
 * result with `ok: false`, where status 0 means that no complete answer arrived. Nothing is kept
 * between calls.
 */
import type { PublisherSignal, PublisherSignalResult } from '../../bridge/broadcast/stream';
import { fieldsOf, textOf } from '../../bridge/reading';

const MAX_SDP_BYTES = 4 * 1024 * 1024;
const DEFAULT_TIMEOUT_MS = 20_000;
const SHORTEST_TIMEOUT_MS = 1000;
/**
 * The group at the end demands a slash or the end of the path, so `/webrtc/whipped` does not
 * match.
 */
const PUBLISHER_PATH = /^\/webrtc\/whip(\/|$)/;
const SCHEME = /^[a-z][\w-]{0,31}$/i;
const LONGEST_TOKEN = 16_384;
const LONGEST_MESSAGE = 300;

/** Only messages of this class are shown to the page. */
class PublisherSignalValidationError extends Error {}

/**
 * Judges the parsed address, not the text, so `/webrtc/whip/../../rtmp/end-stream` is seen as
 * `/rtmp/end-stream` and refused. Text that cannot be parsed makes `new URL` throw an ordinary
 * error, which the page sees only as a general message.
 */
const resolveAllowedPublisherUrl = (candidate: string, mediaBaseUrl: string): string => {
  const base = new URL(mediaBaseUrl);
  const address = new URL(candidate, base);
  if (!['https:', 'http:'].includes(base.protocol))
    throw new PublisherSignalValidationError('The configured media server URL is invalid.');
  // `origin` covers scheme, host and port, but not a user name or password.
  if (address.origin !== base.origin || address.username || address.password)
    throw new PublisherSignalValidationError('The publisher endpoint is not owned by the configured media server.');
  // For a lone `#` the parsed `hash` is empty, so the whole address is searched.
  if (!PUBLISHER_PATH.test(address.pathname) || address.href.includes('#'))
    throw new PublisherSignalValidationError('The publisher endpoint path is not allowed.');
  return address.href;
};

const authorizationHeader = (authorization: unknown): string => {
  const given = fieldsOf(authorization);
  const scheme = textOf(given.scheme).trim() || 'Bearer';
  const token = textOf(given.token).trim();
  // `trim` has already removed line breaks at the ends. One inside the token cannot be part of a
  // header value.
  if (!SCHEME.test(scheme) || !token || token.length > LONGEST_TOKEN || /[\r\n]/.test(token))
    throw new PublisherSignalValidationError('Publisher authorization is invalid.');
  return `${scheme} ${token}`;
};

const checkedOffer = (sdp: unknown): string => {
  const offer = textOf(sdp);
  // The limit counts UTF-8 bytes, which can be more than the string's length.
  if (!offer || new TextEncoder().encode(offer).length > MAX_SDP_BYTES)
    throw new PublisherSignalValidationError('The publisher offer is empty or too large.');
  return offer;
};

const messageIn = (json: string): string => {
  try {
    return textOf(fieldsOf(JSON.parse(json)).message).trim();
  } catch {
    return '';
  }
};

const safeFailureMessage = (body: string): string => {
  const kept = body.trim().slice(0, 400);
  if (!kept) return 'The media server rejected the publisher request.';
  // A JSON `message` goes first. Otherwise the text itself is shown, with its line breaks turned
  // into spaces.
  return (messageIn(kept) || kept.replace(/[\r\n]+/g, ' ')).slice(0, LONGEST_MESSAGE);
};

type Given = {
  fetchImpl: typeof fetch;
  getMediaApiBaseUrl: () => string;
  appVersion: string;
  timeoutMs?: number;
};

/** Sends the two requests of the page's publisher. They can only go to one path on the media server. */
export const createPublisherSignaling = ({ fetchImpl, getMediaApiBaseUrl, appVersion, timeoutMs }: Given) => {
  const send =
    (method: 'POST' | 'DELETE') =>
    async (request: PublisherSignal): Promise<PublisherSignalResult> => {
      // A missing timeout or 0 gives 20 seconds, and 200 is raised to 1000. The signal also covers
      // reading the body.
      const signal = AbortSignal.timeout(Math.max(SHORTEST_TIMEOUT_MS, timeoutMs || DEFAULT_TIMEOUT_MS));
      try {
        const address = resolveAllowedPublisherUrl(textOf(request.url), getMediaApiBaseUrl());
        const headers = {
          Accept: 'application/sdp',
          Authorization: authorizationHeader(request.authorization),
          'x-app-version': appVersion.trim(),
          ...(method === 'POST' && { 'Content-Type': 'application/sdp' }),
        };
        const offer = method === 'POST' ? checkedOffer(request.sdp) : undefined;
        // Only this address has been checked, so a redirect to another one counts as a failure.
        const response = await fetchImpl(address, {
          method,
          headers,
          body: offer,
          redirect: 'error',
          signal,
        });
        const body = await response.text();
        // A refusal by the server is a normal result too: it keeps its status and body, and gains
        // a `message`.
        return {
          ok: response.ok,
          status: response.status,
          body,
          location: response.headers.get('location') ?? '',
          contentType: response.headers.get('content-type') ?? '',
          ...(!response.ok && { message: safeFailureMessage(body) }),
        };
      } catch (failure) {
        const unanswered = signal.aborted
          ? 'The publisher request timed out.'
          : 'The publisher request could not reach the media server.';
        // A failed check keeps its own message, even if the time has run out meanwhile.
        const message = failure instanceof PublisherSignalValidationError ? failure.message : unanswered;
        return { ok: false, status: 0, body: '', location: '', contentType: '', message };
      }
    };
  return { postOffer: send('POST'), deleteResource: send('DELETE') };
};
export type PublisherSignaling = ReturnType<typeof createPublisherSignaling>;
