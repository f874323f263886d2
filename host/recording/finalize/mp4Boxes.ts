/*
 * Walks an MP4 box by box, from header to header, to judge a finished file and to examine or
 * shorten a part file. Each job gets an open file and the size measured at that moment, and the
 * file is closed when the job ends. The check of a finished file lists the top level, then the
 * inside of moov, and takes the duration from mvhd; a broken rule is thrown on the way and turned
 * into a message at the end. The repair of a part file walks by itself, because the strict listing
 * throws on the very damage it looks for.
 */
import { type FileHandle, open } from 'node:fs/promises';
import { messageOf } from '../../../bridge/reading';

const MAX_MP4_BOXES_PER_LEVEL = 100_000;
const HEADER_BYTES = 8;
/**
 * Three boxes are required and each header takes 8 bytes, so a smaller file cannot pass.
 */
const SMALLEST_FILE_BYTES = 24;

/**
 * Positions count from the start of the file, also for nested boxes. `end` is the first byte after
 * the box, which is where the next one starts.
 */
type Box = { type: string; offset: number; contentOffset: number; end: number };

type Mp4Inspection =
  | { ok: true; durationSeconds: number; fastStart: true; fragmented: false; moovOffset: number; mdatOffset: number }
  | { ok: false; message: string };

/**
 * Returns fewer bytes than asked for when the file ends early, so callers compare the length.
 */
const read = async (file: FileHandle, offset: number, length: number): Promise<Buffer> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, offset);
  return buffer.subarray(0, bytesRead);
};

const withFile = async <Result>(
  path: string,
  flags: 'r' | 'r+',
  use: (file: FileHandle, size: number) => Promise<Result>,
): Promise<Result> => {
  const file = await open(path, flags);
  try {
    // Without `await` here, the file would be closed while `use` is still reading it.
    return await use(file, (await file.stat()).size);
  } finally {
    await file.close();
  }
};

const readMp4BoxHeader = async (file: FileHandle, offset: number, boundary: number): Promise<Box | undefined> => {
  // Enough for the long header form, but cut at the boundary so that bytes of a following box are
  // not taken for this one.
  const header = await read(file, offset, Math.min(2 * HEADER_BYTES, boundary - offset));
  if (header.length < HEADER_BYTES) return undefined;
  const type = header.toString('latin1', 4, 8);
  const shortSize = header.readUInt32BE(0);
  const headerSize = shortSize === 1 ? 2 * HEADER_BYTES : HEADER_BYTES;
  if (header.length < headerSize) throw new Error(`The ${type} MP4 box has a truncated extended-size header.`);
  // A size of 1 means that the real one follows as 64 bits, and 0 means that the box fills the
  // rest. At offset 32 with boundary 1000, a 0 gives 968, so the box ends at 1000.
  const size = shortSize === 1 ? Number(header.readBigUInt64BE(HEADER_BYTES)) : shortSize || boundary - offset;
  if (!Number.isSafeInteger(size)) throw new Error(`The ${type} MP4 box is too large to validate safely.`);
  // A size below its own header would keep the walk from moving forward properly.
  if (size < headerSize || offset + size > boundary) throw new Error(`The ${type} MP4 box has an invalid size.`);
  return { type, offset, contentOffset: offset + headerSize, end: offset + size };
};

const listMp4Boxes = async (file: FileHandle, start: number, end: number): Promise<Box[]> => {
  const incomplete = new Error('The MP4 ends with an incomplete box.');
  const boxes: Box[] = [];
  let offset = start;
  while (end - offset >= HEADER_BYTES) {
    if (boxes.length === MAX_MP4_BOXES_PER_LEVEL)
      throw new Error('The MP4 contains too many boxes to validate safely.');
    const box = await readMp4BoxHeader(file, offset, end);
    if (!box) throw incomplete;
    boxes.push(box);
    offset = box.end;
  }
  // Fewer than 8 bytes cannot hold a header, so they are accepted only as zeros. If the last box
  // ends at 1000 and the level at 1003, those 3 bytes must be zero.
  const padding = await read(file, offset, end - offset);
  if (!padding.equals(Buffer.alloc(end - offset))) throw incomplete;
  return boxes;
};

/** A duration with all bits set means "unknown". */
const parseMvhdDuration = async (file: FileHandle, { contentOffset, end }: Box): Promise<number> => {
  const length = Math.min(40, end - contentOffset);
  if (length < 20) throw new Error('The MP4 movie header is truncated.');
  const header = await read(file, contentOffset, length);
  if (header.length < length) throw new Error('The MP4 movie header could not be read.');
  const version = header.readUInt8(0);
  if (version > 1) throw new Error(`The MP4 movie header uses unsupported version ${version}.`);
  if (version === 1 && length < 32) throw new Error('The version-1 MP4 movie header is truncated.');
  // Version 1 stores its times and the duration in 64 bits, which moves the fields. A time scale
  // of 1000 with a duration of 90500 gives 90.5 seconds.
  const [timeScale, duration, unknown] =
    version === 0
      ? [header.readUInt32BE(12), BigInt(header.readUInt32BE(16)), 2n ** 32n - 1n]
      : [header.readUInt32BE(20), header.readBigUInt64BE(24), 2n ** 64n - 1n];
  if (timeScale === 0 || duration === 0n || duration === unknown)
    throw new Error('The finalized MP4 movie header has zero duration.');
  return Number(duration) / timeScale;
};

const inspect = async (file: FileHandle, size: number): Promise<Mp4Inspection> => {
  if (size < SMALLEST_FILE_BYTES || !Number.isSafeInteger(size))
    throw new Error('The finalized MP4 is empty or truncated.');
  const boxes = await listMp4Boxes(file, 0, size);
  const [ftyp, moov, mdat, moof] = ['ftyp', 'moov', 'mdat', 'moof'].map((name) =>
    boxes.find(({ type }) => type === name),
  );
  if (!ftyp || !moov || !mdat)
    throw new Error('The finalized MP4 is missing its file type, movie index, or media data box.');
  if (moof) throw new Error('The finalized MP4 still contains live-stream fragments instead of a closed seek index.');
  if (moov.offset > mdat.offset)
    throw new Error('The finalized MP4 movie index was not written at the beginning of the file.');
  // Only direct children of moov are searched.
  const mvhd = (await listMp4Boxes(file, moov.contentOffset, moov.end)).find(({ type }) => type === 'mvhd');
  if (!mvhd) throw new Error('The finalized MP4 has no movie duration header.');
  const durationSeconds = await parseMvhdDuration(file, mvhd);
  return {
    ok: true,
    durationSeconds,
    fastStart: true,
    fragmented: false,
    moovOffset: moov.offset,
    mdatOffset: mdat.offset,
  };
};

/** Checks that players can show the duration and seek. It only reads headers, never the media. */
export const inspectFinalizedMp4 = (path: string): Promise<Mp4Inspection> =>
  withFile(path, 'r', inspect).catch((error) => ({
    ok: false,
    message: messageOf(error, 'The finalized MP4 structure could not be validated.'),
  }));

/**
 * True when the recorder got as far as its first picture. It writes the head late, with the tracks that have begun by
 * then.
 */
export const hasPicture = (partPath: string): Promise<boolean> =>
  withFile(partPath, 'r', async (file, size) => {
    // A torn file makes this throw instead of giving false, so the caller has to decide what an
    // unreadable file means.
    const boxes = await listMp4Boxes(file, 0, size);
    const moov = boxes.find(({ type }) => type === 'moov');
    const head = moov && (await read(file, moov.offset, moov.end - moov.offset));
    // A head that names a video track is not enough; at least one fragment must have been written
    // too.
    return boxes.some(({ type }) => type === 'moof') && head?.includes('vide') === true;
  });

/**
 * Removes an incomplete index from the end of a part file. Interrupted writing leaves half a fragment. Half of its
 * media does no harm, but with half of its index, FFmpeg and many players refuse the whole file. After a power cut,
 * some disks have zeros in place of the rest. Nothing else is ever removed from a part file.
 */
export const cutTornIndex = (partPath: string): Promise<void> =>
  withFile(partPath, 'r+', async (file, size) => {
    // Start of the moof directly before the current box, or undefined if another kind of box came
    // before.
    let indexBefore: number | undefined;
    for (let offset = 0; size - offset >= HEADER_BYTES; ) {
      const header = await read(file, offset, HEADER_BYTES);
      const length = header.readUInt32BE(0);
      const isIndex = header.toString('latin1', 4) === 'moof';
      // Zeros in place of a header end the walk. If a moof came just before, its media is missing,
      // so the cut is made at that moof; otherwise the file stays as it is.
      if (length < HEADER_BYTES) return indexBefore === undefined ? undefined : file.truncate(indexBefore);
      // A moof at 5000 with length 400 in a file of 5200 bytes would end at 5400, so the file is
      // cut to 5000. Other boxes that run past the end just finish the loop.
      if (isIndex && offset + length > size) return file.truncate(offset);
      indexBefore = isIndex ? offset : undefined;
      offset += length;
    }
  });
