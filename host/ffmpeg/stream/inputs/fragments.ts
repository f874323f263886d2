/** One second of a large picture takes a few megabytes. */
const LARGEST_BOX_BYTES = 64 * 1024 * 1024;
/** Far more than a real stream contains. */
const MOST_SAMPLES = 100_000;
const NOT_A_KEY_PICTURE = 0x10000;

/**
 * All positions count from the beginning of the buffer, not of the enclosing box. `end` can lie
 * beyond the bytes that have arrived.
 */
type Box = { type: string; start: number; content: number; end: number };
export type Fragment = {
  /** Complete boxes, to be passed on unchanged. */
  bytes: Buffer;
  /** Only for fragments with pictures and sound, not for the beginning of the file. */
  media?: { beginsWithKeyPicture: boolean; durationMs: number };
};

const NOT_FRAGMENTED = 'The picture does not arrive as fragmented MP4.';

/**
 * Lists the boxes side by side without opening them. The last one may be incomplete, so a caller
 * with streaming data must compare its `end` with the buffer. Fewer than 8 remaining bytes are
 * left for later.
 */
const boxesIn = (bytes: Buffer, from = 0, until = bytes.length): Box[] => {
  const boxes: Box[] = [];
  for (let start = from; until - start >= 8; ) {
    const short = bytes.readUInt32BE(start);
    if (short === 1 && until - start < 16) break;
    const size = short === 1 ? Number(bytes.readBigUInt64BE(start + 8)) : short;
    // A size of 0 would keep the loop in the same place forever. The upper limit also bounds how
    // many bytes the reader collects while it waits for a box to be complete.
    if (size < 8 || size > LARGEST_BOX_BYTES) throw new Error(NOT_FRAGMENTED);
    const box = {
      type: bytes.toString('latin1', start + 4, start + 8),
      start,
      content: start + (short === 1 ? 16 : 8),
      end: start + size,
    };
    boxes.push(box);
    start = box.end;
  }
  return boxes;
};
const find = (bytes: Buffer, within: Box | undefined, ...path: string[]): Box | undefined =>
  path.reduce<Box | undefined>(
    (box, type) => box && boxesIn(bytes, box.content, box.end).find((inner) => inner.type === type),
    within,
  );

type Track = { id: number; timescale: number; defaultDuration: number; defaultFlags: number };

const videoTrack = (bytes: Buffer, movie: Box): Track | undefined => {
  for (const track of boxesIn(bytes, movie.content, movie.end)) {
    const handler = track.type === 'trak' && find(bytes, track, 'mdia', 'hdlr');
    if (!handler || bytes.toString('latin1', handler.content + 8, handler.content + 12) !== 'vide') continue;
    const header = find(bytes, track, 'tkhd');
    const media = find(bytes, track, 'mdia', 'mdhd');
    if (!header || !media) continue;
    // Version 1 stores the two dates before this field in 8 bytes each instead of 4: 4 + 2 * 8 =
    // 20, otherwise 4 + 2 * 4 = 12. The next line follows the same layout.
    const idAt = header.content + (bytes.readUInt8(header.content) === 1 ? 20 : 12);
    const scaleAt = media.content + (bytes.readUInt8(media.content) === 1 ? 20 : 12);
    const id = bytes.readUInt32BE(idAt);
    const extended = find(bytes, movie, 'mvex');
    const usual = (extended ? boxesIn(bytes, extended.content, extended.end) : []).find(
      ({ type, content }) => type === 'trex' && bytes.readUInt32BE(content + 4) === id,
    );
    // A timescale of 0 becomes 1, because durations are divided by it.
    return {
      id,
      timescale: bytes.readUInt32BE(scaleAt) || 1,
      defaultDuration: usual ? bytes.readUInt32BE(usual.content + 12) : 0,
      defaultFlags: usual ? bytes.readUInt32BE(usual.content + 20) : 0,
    };
  }
  return undefined;
};

/** Reads optional fields. They follow each other in the order of their flags. */
const createFieldReader = (bytes: Buffer, box: Box, offset: number) => {
  const flags = bytes.readUInt32BE(box.content) & 0xffffff;
  let at = box.content + offset;
  // Moves on only when the field is present. Callers have to ask for the fields in order,
  // including those whose value they ignore, or later reads land in the wrong place. With a size
  // of 8, the last 4 bytes are returned.
  return (flag: number, size = 4): number | undefined => {
    if (!(flags & flag)) return undefined;
    at += size;
    return bytes.readUInt32BE(at - 4);
  };
};

const mediaIn = (bytes: Buffer, moof: Box, track: Track): Fragment['media'] => {
  const media = { beginsWithKeyPicture: false, durationMs: 0 };
  for (const part of boxesIn(bytes, moof.content, moof.end)) {
    const header = part.type === 'traf' && find(bytes, part, 'tfhd');
    if (!header || bytes.readUInt32BE(header.content + 4) !== track.id) continue;
    const usual = createFieldReader(bytes, header, 8);
    usual(0x1, 8);
    usual(0x2);
    const usualDuration = usual(0x8) ?? track.defaultDuration;
    usual(0x10);
    const usualFlags = usual(0x20) ?? track.defaultFlags;
    for (const run of boxesIn(bytes, part.content, part.end).filter(({ type }) => type === 'trun')) {
      const count = bytes.readUInt32BE(run.content + 4);
      if (count > MOST_SAMPLES) throw new Error(NOT_FRAGMENTED);
      const field = createFieldReader(bytes, run, 8);
      field(0x1);
      const firstFlags = field(0x4);
      for (let sample = 0; sample < count; sample += 1) {
        const duration = field(0x100) ?? usualDuration;
        field(0x200);
        const flags = field(0x400) ?? usualFlags;
        field(0x800);
        // The first sample of the fragment decides. When a second run begins, the duration is
        // normally above 0 already. `firstFlags` takes precedence over the sample's own flags
        // here.
        if (media.durationMs === 0 && sample === 0)
          media.beginsWithKeyPicture = !((firstFlags ?? flags) & NOT_A_KEY_PICTURE);
        // For example, 512 units at 15,360 per second are 33.3 ms.
        media.durationMs += (duration * 1000) / track.timescale;
      }
    }
  }
  return media;
};

/** Reassembles an MP4 that arrives in pieces of any size, so that whole fragments can be dropped. */
export const createFragmentReader = () => {
  let rest: Buffer = Buffer.alloc(0);
  let track: Track | undefined;

  return (chunk: Uint8Array): Fragment[] => {
    // With nothing left over, the chunk is not copied: the fragments then share its memory, so the
    // caller must not change it afterwards.
    rest = rest.length > 0 ? Buffer.concat([rest, chunk]) : Buffer.from(chunk.buffer, chunk.byteOffset, chunk.length);
    const fragments: Fragment[] = [];
    let taken = 0;
    let moof: Box | undefined;
    for (const box of boxesIn(rest)) {
      if (box.end > rest.length) break;
      if (box.type === 'moov') track = videoTrack(rest, box);
      if (box.type === 'moof') moof = box;
      // The pictures of a fragment are in the box after its description.
      if (moof && box.type !== 'mdat') continue;
      const media = moof && track && mediaIn(rest, moof, track);
      // Begins where the previous fragment ended, so no byte is skipped: a `moof` at 0 to 600 and
      // its `mdat` at 600 to 9000 leave together as 0 to 9000.
      fragments.push({ bytes: rest.subarray(taken, box.end), ...(media && { media }) });
      taken = box.end;
      moof = undefined;
    }
    // Keeps an incomplete box, and also a `moof` whose `mdat` is not there yet, to be read again
    // with the next chunk.
    rest = rest.subarray(taken);
    return fragments;
  };
};
