/*
 * Takes one job from the page, reads the stream at its address and reports its progress in
 * messages. A playlist goes to `playList`, which delivers decoded samples; any other address is
 * read as FLV, cut into pieces and sent through the decoders here. Both ways end in the same two
 * track writers and restart the same stall timer. Decoded pictures from FLV pass through the
 * picture queue first, while sound is written as soon as it is decoded.
 */
import { showLife } from '../../../workerLife';
import { createFlvReader, type FlvPiece, readPiece } from './flv';
import type { FromReader, ToReader } from './messages';
import { createPictureQueue } from './pictureQueue';
import { isPlaylist, playList } from './playlist';
import { createSenderTime } from './senderTime';

/** A worker that reads the stream of one encoder, and writes its pictures and its sound into two tracks. */

const STALLED_AFTER_MS = 8000;
/** Two seconds of pictures. When a connection opens, everything since the last key frame arrives at once. */
const MOST_UNDECODED = 60;
/** After this time behind, skip to the next key frame. That may take ten seconds, so do not skip sooner. */
const CATCHES_UP_WITHIN_MS = 2000;

const tell = (news: FromReader) => postMessage(news);
let hasEnded = false;
/**
 * Only the first reason is told, so a later failure cannot replace it.
 */
const end = (reason: Extract<FromReader, { kind: 'ended' }>['reason']) => {
  if (!hasEnded) tell({ kind: 'ended', reason });
  hasEnded = true;
};

let stall: ReturnType<typeof setTimeout> | undefined;
/**
 * The timer first starts with the first arrival, so a server that has answered but has no encoder
 * yet does not count as stalled.
 */
const noteArrival = () => {
  clearTimeout(stall);
  stall = setTimeout(() => end('stalled'), STALLED_AFTER_MS);
};

const unreadable = new Set<FlvPiece['kind']>();
const note = (kind: FlvPiece['kind'], isUnreadable: boolean) => {
  const before = unreadable.size > 0;
  if (isUnreadable) unreadable.add(kind);
  else unreadable.delete(kind);
  // Told only when the set changes between empty and not empty: if the sound becomes unreadable
  // after the picture, no second message follows.
  if (before !== unreadable.size > 0) tell({ kind: 'unreadable', isUnreadable: !before });
};
const onDecoderError = (kind: FlvPiece['kind']) => (error: DOMException) => {
  if (error.name === 'NotSupportedError') note(kind, true);
  else end('interrupted');
};

/** Writes decoded pictures and sound into the two tracks. */
const openTracks = ({ pictures, sounds }: ToReader) => {
  const pictureWriter = pictures.getWriter();
  const soundWriter = sounds.getWriter();
  let hasPicture = false;
  let hasSound = false;
  return {
    show: (frame: VideoFrame) => {
      pictureWriter.write(frame).catch(() => frame.close());
      if (hasPicture) return;
      hasPicture = true;
      // A decoded picture proves that the format works now, so an earlier mark is taken back.
      note('picture', false);
      tell({ kind: 'picture' });
    },
    hear: (data: AudioData) => {
      soundWriter.write(data).catch(() => data.close());
      if (!hasSound) tell({ kind: 'sound' });
      hasSound = true;
    },
  };
};
type Tracks = ReturnType<typeof openTracks>;

const openDecoders = ({ show, hear }: Tracks) => {
  const time = createSenderTime();
  const queue = createPictureQueue(time, show);
  const pictureDecoder = new VideoDecoder({ output: queue, error: onDecoderError('picture') });
  const soundDecoder = new AudioDecoder({ output: hear, error: onDecoderError('sound') });
  let needsKey = true;
  let keptUpAt = performance.now();

  return (piece: FlvPiece) => {
    const read = readPiece(piece);
    if (read === 'unreadable') return note(piece.kind, true);
    if (!read) return;
    if (read.is === 'setup') {
      if ('picture' in read) pictureDecoder.configure(read.picture);
      else soundDecoder.configure(read.sound);
      // A decoder that has just been configured accepts nothing but a key frame first.
      needsKey ||= 'picture' in read;
      return;
    }
    // The clock must know of a piece before its picture can reach the queue, which asks when that
    // picture is due.
    time.arrived(piece.kind, piece.atMs, performance.now());
    const { isKey, timestampUs: timestamp, data } = read;
    if (piece.kind === 'sound') {
      if (soundDecoder.state === 'configured')
        soundDecoder.decode(new EncodedAudioChunk({ type: 'key', timestamp, data }));
      return;
    }
    const now = performance.now();
    if (isKey || pictureDecoder.decodeQueueSize <= MOST_UNDECODED) keptUpAt = now;
    // With more than 60 pictures undecoded for over 2000 ms, the rest are dropped up to the next
    // key frame. Dropping single pictures would break those decoded from them. A key frame ends
    // the skipping and restarts the count.
    needsKey = !isKey && (needsKey || now - keptUpAt > CATCHES_UP_WITHIN_MS);
    if (needsKey || pictureDecoder.state !== 'configured') return;
    pictureDecoder.decode(new EncodedVideoChunk({ type: isKey ? 'key' : 'delta', timestamp, data }));
  };
};

const readFlv = async ({ address, headers }: ToReader, tracks: Tracks) => {
  const response = await fetch(address, { headers, cache: 'no-store' });
  if (!response.ok || !response.body) return end('refused');
  tell({ kind: 'open' });
  const decode = openDecoders(tracks);
  const take = createFlvReader((piece) => {
    noteArrival();
    decode(piece);
  });
  const reader = response.body.getReader();
  for (let next = await reader.read(); !next.done; next = await reader.read()) take(next.value);
  end('over');
};

const read = async (given: ToReader) => {
  const tracks = openTracks(given);
  if (!isPlaylist(given.address)) return readFlv(given, tracks);
  // Wraps an output so that samples from a playlist also hold off the stall timer.
  const noting =
    <Sample>(take: (sample: Sample) => void) =>
    (sample: Sample) => {
      noteArrival();
      take(sample);
    };
  const { show, hear } = tracks;
  await playList({ ...given, show: noting(show), hear: noting(hear), onOpen: () => tell({ kind: 'open' }) });
  end('over');
};

self.onmessage = ({ data }: MessageEvent<ToReader>) => {
  // Failures that are thrown on the way, such as a stream that does not begin with FLV, arrive
  // here.
  read(data).catch(() => end('interrupted'));
};
showLife();
