/*
 * Collects pictures and sound as timed pieces in memory and builds a file from the last 60 seconds
 * on demand. Picture packets go through an assembler and are stamped on arrival; sound packets are
 * stamped by their stream's clock. Reading does not change the list, so the recording goes on.
 */
import { pictureBlock, type StreamFormat, soundBlock, streamStart } from '../media/matroska';
import type { Kind } from '../media/peers';
import { createPictureAssembler } from '../media/pictures';
import type { MediaPacket } from '../media/rtp';

const KEPT_MS = 60_000;
const PICTURE: Omit<StreamFormat, 'parameterSets'> = { width: 1280, height: 720, frameRate: 30 };

type Piece = { atMs: number; kind: Kind; isKey: boolean; bytes: Buffer };

/** Records the last minute that a guest has heard and seen. */
export const createRecording = () => {
  let pieces: Piece[] = [];
  let parameterSets: Buffer | undefined;
  let soundBegan: { timestamp: number; atMs: number } | undefined;

  const keep = (piece: Piece) => {
    pieces.push(piece);
    const [oldest] = pieces;
    // Not with every packet: that would copy the list a hundred times a second.
    if (oldest && piece.atMs - oldest.atMs > 2 * KEPT_MS)
      pieces = pieces.filter(({ atMs }) => piece.atMs - atMs <= KEPT_MS);
  };
  const pictures = createPictureAssembler({
    onPicture: ({ isKey, bytes, parameterSets: found }) => {
      // Held apart from the pieces, so that trimming the list does not lose them.
      if (isKey) parameterSets = found;
      keep({ atMs: Date.now(), kind: 'picture', isKey, bytes });
    },
    onUndecodable: () => {},
  });

  return {
    add: (kind: Kind, packet: MediaPacket): void => {
      if (kind === 'picture') {
        pictures.add(packet);
        return;
      }
      // Use the stream's own clock, because arrival times jitter.
      soundBegan ??= { timestamp: packet.timestamp, atMs: Date.now() };
      // 48 ticks make a millisecond, and `| 0` bridges the wrap of the 32-bit timestamp: from
      // 4294967000 to 1000 it gives 1296 ticks, or 27 ms.
      const atMs = soundBegan.atMs + ((packet.timestamp - soundBegan.timestamp) | 0) / 48;
      if (packet.payload.length > 0) keep({ atMs, kind, isKey: true, bytes: packet.payload });
    },
    losePicture: pictures.lose,
    /** Returns a Matroska file. */
    read: (): Buffer => {
      const newest = pieces.at(-1)?.atMs ?? 0;
      // The list may span two minutes, so it is cut again. Sorting is needed because the two kinds
      // take their times from different clocks.
      const kept = pieces.filter(({ atMs }) => newest - atMs <= KEPT_MS).sort((one, other) => one.atMs - other.atMs);
      const startsAtMs = kept[0]?.atMs ?? 0;
      const firstKey = kept.findIndex(({ kind, isKey }) => kind === 'picture' && isKey);
      // Pictures before the first key picture cannot be decoded and are left out; sound stays from
      // the start.
      const shown = kept.filter(({ kind }, index) => kind === 'sound' || (firstKey >= 0 && index >= firstKey));
      // Counted for each kind: two pictures at 100 ms become 100 and 101. Starting at -1 allows a
      // first block at 0.
      const last: Record<Kind, number> = { picture: -1, sound: -1 };
      const blocks = shown.map(({ atMs, kind, isKey, bytes }) => {
        // Two blocks that arrived together still need different times.
        const at = Math.max(last[kind] + 1, Math.round(atMs - startsAtMs));
        last[kind] = at;
        return kind === 'picture' ? pictureBlock(at, isKey, bytes) : soundBlock(at, bytes);
      });
      const start = streamStart(firstKey >= 0 && parameterSets ? { ...PICTURE, parameterSets } : undefined);
      return Buffer.concat([start, ...blocks]);
    },
  };
};
