import { createMp4Splitter } from '../../bridge/media/mp4Pieces';
import type { RecordingFormat } from '../../bridge/media/recording';
import { codeOf } from '../files/failures';
import type { PartFile } from './partFile';

/**
 * Some disks pause for seconds to reorganise themselves. After a longer wait, a crash would lose too much of the
 * recording.
 */
const WRITTEN_WITHIN_MS = 20_000;

/**
 * Splits the recording into pieces that can each be read, or be missing, as a whole. Other formats than MP4 are not
 * split.
 */
const createPieces = (format: RecordingFormat) => {
  const mp4 = createMp4Splitter();
  let isMp4 = format === 'mp4';
  return {
    /** True while the first piece is a head that further files can start with. */
    isMp4: () => isMp4,
    take: (chunk: Uint8Array): Uint8Array[] => {
      if (!isMp4) return [chunk];
      try {
        return mp4.split(chunk);
      } catch {
        isMp4 = false;
        return [mp4.rest(), chunk];
      }
    },
    rest: (): Uint8Array[] => (isMp4 ? [mp4.rest()] : []),
  };
};

type Given = {
  format: RecordingFormat;
  first: PartFile;
  /** Opens the next file, when the current one has reached the largest size that its disk allows. */
  openNext: () => Promise<PartFile>;
  /** Called once, with the reason why the recording has to go on elsewhere. */
  onProblem: (problem: unknown) => void;
};

/**
 * Writes a recording's chunks in order. Callers do not wait for the disk. After the first failure nothing more is
 * written, because nothing after a gap could be read.
 */
export const createPieceWriter = ({ format, first, openNext, onProblem }: Given) => {
  const pieces = createPieces(format);
  let file = first;
  let head: Uint8Array | undefined;
  let waiting: Uint8Array[] = [];
  let writing: Promise<void> | undefined;
  /** When the current piece was passed to the disk. */
  let since = 0;
  let failure: unknown;
  let problem: unknown;

  const tell = (found: unknown) => {
    if (problem || !found) return;
    problem = found;
    onProblem(found);
  };

  const goOn = async (piece: Uint8Array, opening: Uint8Array) => {
    await file.flush();
    file = await openNext();
    await file.write(opening);
    await file.write(piece);
  };
  const writePiece = async (piece: Uint8Array) => {
    const opening = pieces.isMp4() ? head : undefined;
    head ??= piece;
    if (opening && !file.takes(piece)) return goOn(piece, opening);
    try {
      await file.write(piece);
    } catch (error) {
      if (!opening || codeOf(error) !== 'EFBIG') throw error;
      await goOn(piece, opening);
    }
  };
  const writeAll = async (batch: Uint8Array[]) => {
    for (const piece of batch) if (piece.length > 0) await writePiece(piece);
    await file.flush();
  };

  const writeWaiting = async () => {
    while (waiting.length > 0 && !failure) {
      const batch = waiting;
      waiting = [];
      since = performance.now();
      await writeAll(batch).catch((error) => {
        failure = error;
      });
      const obstacle = failure ? '' : await file.obstacle();
      tell(failure ?? (obstacle && new Error(obstacle)));
    }
    writing = undefined;
  };
  const write = (given: Uint8Array[]) => {
    if (given.length === 0) return;
    waiting.push(...given);
    writing ??= writeWaiting();
  };

  return {
    append: (chunk: Uint8Array) => write(pieces.take(chunk)),
    problem: () => {
      if (writing && performance.now() - since > WRITTEN_WITHIN_MS)
        tell(new Error('The disk is too slow for the recording.'));
      return problem;
    },
    /** Resolves when everything has been written, or cannot be. */
    end: async (): Promise<void> => {
      write(pieces.rest());
      await writing;
    },
  };
};
export type PieceWriter = ReturnType<typeof createPieceWriter>;
