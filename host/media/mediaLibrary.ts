/*
 * Keeps a list of recently used media files, identified by their path. Remembering a file reads
 * its size from the disk, merges the given setup with the stored one and puts the entry first.
 * Listing looks at the disk again, so size and existence are current, and falls back to the stored
 * size for a missing file. Stored fields are checked as they are read, because the list file may
 * hold anything.
 */
import { basename } from 'node:path';
import type { MediaKind, MediaLibraryItem, MediaSetup } from '../../bridge/media/media';
import { type Fields, isRecord, textOf } from '../../bridge/reading';
import { regularFile } from '../files/ordinaryFiles';
import { createRecentItems } from '../files/recentItems';

const MAX_LIBRARY_ENTRIES = 60;

const keyOf = ({ filePath }: Fields): string => textOf(filePath);
/**
 * Anything except "audio" counts as video, also a missing kind.
 */
const kindOf = (kind: unknown): MediaKind => (kind === 'audio' ? 'audio' : 'video');
/**
 * Text is not converted: "5" gives 0, as do NaN and Infinity.
 */
const finite = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

/** Only the page interprets these three parts. A missing part keeps its remembered value. */
const setupOf = (given: Record<string, unknown>, remembered: Record<string, unknown> = {}): MediaSetup =>
  Object.fromEntries(
    ['settings', 'crop', 'box'].flatMap((part) => {
      // The first record wins as a whole, and its keys are not merged. After { x: 1, y: 2 }, a new
      // { x: 3 } leaves no y.
      const value = [given[part], remembered[part]].find(isRecord);
      return value ? [[part, value]] : [];
    }),
  );

export const fileSize = async (filePath: string): Promise<number | undefined> => (await regularFile(filePath))?.size;

type Given = { libraryFile: () => string; now?: () => number };

/** Remembers video and audio files with their last settings. The files are large, so they are not copied. */
export const createMediaLibrary = ({ libraryFile, now = Date.now }: Given) => {
  const files = createRecentItems({ file: libraryFile, longest: MAX_LIBRARY_ENTRIES, keyOf });

  return {
    list: (): Promise<MediaLibraryItem[]> =>
      Promise.all(
        files.read().map(async (item) => {
          const { fileName, kind, usedAtMs, sizeBytes } = item;
          const filePath = textOf(item.filePath);
          // An empty file has size 0, which still counts as existing. Only undefined means
          // missing.
          const size = await fileSize(filePath);
          return {
            filePath,
            fileName: textOf(fileName) || basename(filePath),
            kind: kindOf(kind),
            sizeBytes: size ?? finite(sizeBytes),
            usedAtMs: finite(usedAtMs),
            ...setupOf(item),
            exists: size !== undefined,
          };
        }),
      ),
    /** Also remembers a missing file, which the list then marks as missing. */
    remember: async (given: { filePath: string; kind?: unknown } & MediaSetup): Promise<void> => {
      const { filePath, kind } = given;
      const sizeBytes = (await fileSize(filePath)) ?? 0;
      // Looked up after the wait for the size. Nothing is awaited from here to the write, so
      // another call cannot store a newer setup in between and lose it.
      const setup = setupOf(given, files.find(keyOf(given)));
      const entry = { filePath, fileName: basename(filePath), kind: kindOf(kind), sizeBytes, usedAtMs: now() };
      files.putFirst({ ...entry, ...setup });
    },
    forget: (filePath: string): void => files.remove(keyOf({ filePath })),
  };
};
