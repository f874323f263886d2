/*
 * Publishes the live tracks of a stream to a WHIP endpoint and returns a handle for statistics and
 * for stopping. The order matters: tracks are added, senders are configured, the offer is created
 * and gathers candidates, and only then is it posted and the answer applied. The address of the
 * server's resource is shared between the start, the returned stop function and the error path,
 * which uses it to decide whether there is something to remove at the server.
 */
import type { WhipIngest } from '../../../bridge/broadcast/stream';
import { waitForIceGathering } from './iceGathering';
import { addStartBitrateHint, tuneOpusFmtp } from './sdp';
import { applySenderEncodingLimits, preferBaselineH264Codecs } from './senders';
import { boundedTimeout, createPeer, createSignaling, reasonOf, type SignalingTransport } from './signaling';
import { isSilence, SilentServer } from './silence';

type WhipPublishOptions = {
  /** The caller stops the tracks. */
  stream: MediaStream;
  allowAudioOnly?: boolean;
  omitAudioTrack?: boolean;
  /** Fails if the server takes only one of picture and sound. For a guest, one is better than nothing. */
  needsBoth?: boolean;
  /** The limit for gathering ICE candidates. */
  timeoutMs?: number;
  degradationPreference?: RTCDegradationPreference;
  preferHardwareH264?: boolean;
  /** Also adds the Opus settings to the server's answer. Without them, the browser sends mono. */
  tuneAnswerOpus?: boolean;
  /** Closes the connection at once, even before the server has answered. */
  signal?: AbortSignal;
  onConnectionStateChange?: (state: RTCPeerConnectionState) => void;
  onEncodingWarning?: (message: string) => void;
};

export type WhipPublication = {
  stream: MediaStream;
  peer: RTCPeerConnection;
  resourceUrl: string;
  getStats: () => Promise<RTCStatsReport>;
  stop: () => Promise<void>;
};

/**
 * Matches by the track being sent, so a transceiver whose sender has no track is not found.
 */
const transceiverOf = (peer: RTCPeerConnection, kind: string) =>
  peer.getTransceivers().find(({ sender }) => sender.track?.kind === kind);

/**
 * Needs the tracks to be added already, since it works on the peer's senders, and must finish
 * before createOffer so that the codec order gets into the offer. Failures to apply limits or
 * codec order become warnings, and publishing goes on with what the browser has.
 */
const configureSenders = async (peer: RTCPeerConnection, { video, audio }: WhipIngest, options: WhipPublishOptions) => {
  const { degradationPreference, onEncodingWarning } = options;
  const limitsOf = (kind: string) =>
    kind === 'video'
      ? { maxBitrateKbps: video?.maxBitrateKbps, maxFramerate: video?.frameRate, degradationPreference }
      : { maxBitrateKbps: audio?.bitrateKbps, disableDtx: true };
  await Promise.all(
    peer.getSenders().map((sender) => {
      const kind = sender.track?.kind ?? 'media';
      return applySenderEncodingLimits(sender, limitsOf(kind)).catch((failure) =>
        onEncodingWarning?.(`${kind} sender parameters were not fully applied: ${reasonOf(failure)}`),
      );
    }),
  );
  if (!options.preferHardwareH264) return;
  try {
    const codecs = RTCRtpSender.getCapabilities('video')?.codecs;
    if (codecs) transceiverOf(peer, 'video')?.setCodecPreferences(preferBaselineH264Codecs(codecs));
  } catch (failure) {
    onEncodingWarning?.(`H.264 preference was not applied: ${reasonOf(failure)}`);
  }
};

/** Sends a stream to a media server. After a failed start, nothing stays open, neither here nor at the server. */
export const publishWhip = async (
  ingest: WhipIngest,
  options: WhipPublishOptions,
  transport: SignalingTransport = {},
): Promise<WhipPublication> => {
  const { whipUrl, audio, video } = ingest;
  const { stream, signal } = options;
  // An ended track counts as absent, so a stream with an ended camera and a live microphone passes
  // only with allowAudioOnly.
  const tracks = stream.getTracks().filter(({ readyState }) => readyState !== 'ended');
  const has = (kind: string) => tracks.some((track) => track.kind === kind);
  // These checks run before a peer exists, so an error here leaves no connection to close.
  if (!whipUrl) throw new Error('Missing WHIP ingest URL.');
  if (!ingest.authorization?.token) throw new Error('Missing WHIP ingest authorization.');
  if (!has('video') && !(options.allowAudioOnly && has('audio')))
    throw new Error('WebRTC publish stream has no live video track.');

  const signaling = createSignaling(ingest.authorization, transport);
  const peer = createPeer(ingest.iceServers, transport);
  // Equal to whipUrl until the server names a resource; the catch block takes that equality to
  // mean that closing the peer is enough.
  let resourceUrl = whipUrl;
  // Closes the peer first, so that sending ends without waiting for the server. It reads
  // resourceUrl when called, and so uses the address set after the answer.
  const stop = () => {
    peer.close();
    return signaling.remove(resourceUrl, { Accept: 'application/json' });
  };
  // A signal that was aborted earlier no longer fires this event; throwIfAborted below covers that
  // case before anything is posted.
  signal?.addEventListener('abort', () => peer.close());

  try {
    for (const track of tracks) if (track.kind === 'video' || !options.omitAudioTrack) peer.addTrack(track, stream);
    peer.addEventListener('connectionstatechange', () => options.onConnectionStateChange?.(peer.connectionState));
    await configureSenders(peer, ingest, options);

    const { sdp = '' } = await peer.createOffer();
    await peer.setLocalDescription({ type: 'offer', sdp: tuneOpusFmtp(sdp, audio?.bitrateKbps) });
    await waitForIceGathering(peer, boundedTimeout(options.timeoutMs));
    signal?.throwIfAborted();
    // Read back from the peer because the candidates gathered during the wait are in its local
    // description, not in the text from createOffer.
    const offer = peer.localDescription?.sdp;
    if (!offer) throw new Error('WHIP offer did not produce local SDP.');

    const { ok, status, body, location } = await signaling.post(whipUrl, offer, signal);
    if (!ok) {
      const Refusal = isSilence(status) ? SilentServer : Error;
      throw new Refusal(`WHIP ingest rejected the offer with status ${status}.`);
    }
    // The location may be relative to whipUrl. It is stored before the answer is applied, so that
    // a failure in the later steps also removes the resource at the server.
    if (location && URL.canParse(location, whipUrl)) resourceUrl = new URL(location, whipUrl).href;
    const answer = options.tuneAnswerOpus ? tuneOpusFmtp(body, audio?.bitrateKbps) : body;
    await peer.setRemoteDescription({ type: 'answer', sdp: addStartBitrateHint(answer, video?.maxBitrateKbps) });

    // A listed audio transceiver that ended up as recvonly or inactive fails the start even
    // without needsBoth. If none is listed, direction is undefined and this check passes.
    const direction = transceiverOf(peer, 'audio')?.currentDirection;
    if (direction && !direction.startsWith('send'))
      throw new Error(`WHIP ingest rejected the audio track (${direction}).`);
    // For a track that was refused with port 0, the browser no longer lists a transceiver.
    const isTaken = (kind: string) => transceiverOf(peer, kind)?.currentDirection?.startsWith('send') === true;
    if (options.needsBoth && !isTaken('video')) throw new Error('The media server did not accept the picture.');
    if (options.needsBoth && !isTaken('audio')) throw new Error('The media server did not accept the sound.');
    return { stream, peer, resourceUrl, getStats: () => peer.getStats(), stop };
  } catch (failure) {
    if (resourceUrl === whipUrl) peer.close();
    else await stop();
    throw failure;
  }
};
