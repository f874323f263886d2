import { createMp4Splitter } from '../../bridge/media/mp4Pieces';
import type { RecordingFormat } from '../../bridge/media/recording';
import { codeOf } from '../files/failures';
import type { PartFile } from './partFile';

/** Some disks pause for seconds when they tidy up. A recording that waits longer would be lost with the next crash. */
const WRITTEN_WITHIN_MS = 20_000;

/** Pieces that can each be read, or be missing, as a whole. What is not built like an MP4 is taken as it comes. */
const createPieces = (format: RecordingFormat) => {
  const mp4 = createMp4Splitter();
  let isMp4 = format === 'mp4';
  return {
    /** `isMp4` is true as long as the first piece is the head that a further file needs. */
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
  /** Where the recording goes on when a file has reached the largest size that its disk allows. */
  openNext: () => Promise<PartFile>;
  /** Tells once why the recording cannot go on. */
  onProblem: (problem: unknown) => void;
};

/**
 * Writes a recording's chunks in their order. Nobody waits for the disk; after the first failure it takes no more, since
 * whatever came behind a gap could not be read.
 */
export const createPieceWriter = ({ format, first, openNext, onProblem }: Given) => {
  const pieces = createPieces(format);
  let file = first;
  let head: Uint8Array | undefined;
  let waiting: Uint8Array[] = [];
  let writing: Promise<void> | undefined;
  /** When what is being written now was handed to the disk. */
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
      if (failure) tell(failure);
      else if (!(await file.isInPlace())) tell(new Error(`The recording has disappeared from ${file.folder}.`));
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
        tell(new Error('The disk takes the recording too slowly.'));
      return problem;
    },
    /** Once everything is written, or cannot be. Gives the first failure. */
    end: async (): Promise<unknown> => {
      write(pieces.rest());
      await writing;
      return failure;
    },
  };
};
export type PieceWriter = ReturnType<typeof createPieceWriter>;
