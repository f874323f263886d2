import type { IngestAuthorization } from '../../../bridge/broadcast/stream';
import { waitForIceGathering } from './iceGathering';
import { type PreviewExpectations, type StallReason, watchPreview } from './previewWatch';
import { describeSections, repairWhepAnswerMedia } from './sdp';
import { boundedTimeout, createPeer, createSignaling, reasonOf, type SignalingTransport } from './signaling';

type WhepPreviewOptions = PreviewExpectations & {
  url: string;
  authorization: IngestAuthorization;
  iceServers?: RTCIceServer[];
  /** The limit for gathering ICE candidates, and again for the first track. */
  timeoutMs?: number;
  /** Closes the connection at once, even before the server has answered. */
  signal?: AbortSignal;
  /** Called at most once. The connection stays open; the caller decides whether to replace it. */
  onStalled?: (reason: StallReason) => void;
};

type WhepPreview = {
  /** Its tracks stop with the preview. */
  stream: MediaStream;
  peer: RTCPeerConnection;
  resourceUrl: string;
  stop: () => Promise<void>;
};

const hasLive = (stream: MediaStream, kind: string) =>
  stream.getTracks().some((track) => track.kind === kind && track.readyState !== 'ended');

/** Listens to the connection, because a stream has no event for tracks that the page itself adds. */
const waitForWhepTrack = (peer: RTCPeerConnection, hasArrived: () => boolean, timeoutMs: number): Promise<boolean> =>
  new Promise((resolve) => {
    const settle = () => {
      clearTimeout(timer);
      peer.removeEventListener('track', look);
      resolve(hasArrived());
    };
    const look = () => hasArrived() && settle();
    const timer = setTimeout(settle, timeoutMs);
    peer.addEventListener('track', look);
    look();
  });

const acceptAnswer = (peer: RTCPeerConnection, offer: string, answer: string): Promise<void> =>
  peer.setRemoteDescription({ type: 'answer', sdp: repairWhepAnswerMedia(offer, answer) }).catch((failure) => {
    throw new Error(`${reasonOf(failure)} (offer: ${describeSections(offer)}; answer: ${describeSections(answer)})`);
  });

/** Receives a stream from a media server, and reports when nothing arrives any more. */
export const startWhepPreview = async (
  { url, authorization, iceServers, timeoutMs, signal, onStalled, ...expected }: WhepPreviewOptions,
  transport: SignalingTransport = {},
): Promise<WhepPreview> => {
  if (!url) throw new Error('Missing WHEP preview URL.');
  if (!authorization?.token) throw new Error('Missing WHEP preview authorization token.');

  const signaling = createSignaling(authorization, transport);
  const peer = createPeer(iceServers, transport);
  const stream = new MediaStream();
  const running = new AbortController();
  /** Empty until the server has accepted the offer, and once it has been told of the end. */
  let resourceUrl = '';
  let hasStalled = false;

  const onStall = (reason: StallReason) => {
    if (hasStalled || running.signal.aborted) return;
    hasStalled = true;
    onStalled?.(reason);
  };
  const stop = async () => {
    running.abort();
    for (const track of stream.getTracks()) track.stop();
    peer.close();
    const opened = resourceUrl;
    resourceUrl = '';
    if (opened) await signaling.remove(opened);
  };
  const collect = ({ streams, track }: RTCTrackEvent) => {
    for (const arrived of [...(streams[0]?.getTracks() ?? []), track]) stream.addTrack(arrived);
  };

  signal?.addEventListener('abort', stop);

  try {
    const onState = () => peer.connectionState === 'failed' && onStall('connection-failed');
    peer.addEventListener('connectionstatechange', onState, running);
    peer.addEventListener('track', collect, running);
    peer.addTransceiver('video', { direction: 'recvonly' });
    peer.addTransceiver('audio', { direction: 'recvonly' });
    await peer.setLocalDescription(await peer.createOffer());
    await waitForIceGathering(peer, boundedTimeout(timeoutMs));
    const offer = peer.localDescription?.sdp;
    if (!offer) throw new Error('WHEP offer did not produce local SDP.');

    signal?.throwIfAborted();
    const { ok, status, body, location } = await signaling.post(url, offer, signal);
    const said = body.trim() && ` Server said: ${body.trim().slice(0, 300)}`;
    if (!ok) throw new Error(`WHEP preview rejected the offer with status ${status}.${said}`);
    resourceUrl = new URL(location ?? url, url).href;
    await acceptAnswer(peer, offer, body);

    const kind = expected.expectVideo?.() === false ? 'audio' : 'video';
    // Whoever is muted and has the camera off may send neither.
    const hasNothing = () => kind === 'audio' && expected.expectSound?.() === false;
    const hasArrived = await waitForWhepTrack(
      peer,
      () => hasNothing() || hasLive(stream, kind),
      boundedTimeout(timeoutMs),
    );
    signal?.throwIfAborted();
    if (!hasArrived && !hasLive(stream, 'audio')) throw new Error(`Timed out waiting for WHEP ${kind} track.`);
  } catch (failure) {
    void stop();
    throw failure;
  }

  const [videoTrack] = stream.getVideoTracks();
  videoTrack?.addEventListener('ended', () => onStall('track-ended'), running);
  running.signal.addEventListener('abort', watchPreview({ ...expected, peer, videoTrack, onStall }));
  return { stream, peer, resourceUrl, stop };
};
