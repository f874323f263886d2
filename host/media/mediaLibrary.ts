import { mkdirSync, readFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { MediaKind, MediaLibraryItem, MediaSetup } from '../../bridge/media';
import { writeFileAtomically } from '../files/writing';

const MAX_LIBRARY_ENTRIES = 60;

type Stored = Record<string, unknown> & { filePath: string };

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const isStored = (value: unknown): value is Stored =>
  isRecord(value) && typeof value.filePath === 'string' && value.filePath !== '';
const kindOf = (kind: unknown): MediaKind => (kind === 'audio' ? 'audio' : 'video');
const finite = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

/** What each of the three holds is the page's business. What is not given stays as it was remembered. */
const setupOf = (given: Record<string, unknown>, remembered: Record<string, unknown> = {}): MediaSetup =>
  Object.fromEntries(
    ['settings', 'crop', 'box'].flatMap((part) => {
      const value = [given[part], remembered[part]].find(isRecord);
      return value ? [[part, value]] : [];
    }),
  );

/** Nothing when there is no regular file: a folder of that name could not be played. */
export const fileSize = async (filePath: string): Promise<number | undefined> => {
  const status = filePath ? await stat(filePath).catch(() => undefined) : undefined;
  return status?.isFile() ? status.size : undefined;
};

type Given = { libraryFile: () => string; now?: () => number };

/** The video and audio files that were used before, each with its setup. Clips are large, so none is ever copied. */
export const createMediaLibrary = ({ libraryFile, now = Date.now }: Given) => {
  const read = (): Stored[] => {
    try {
      const { items } = JSON.parse(readFileSync(libraryFile(), 'utf8')) as { items?: unknown };
      return Array.isArray(items) ? items.filter(isStored) : [];
    } catch {
      return [];
    }
  };
  // A list that could not be written is written whole the next time.
  const write = (items: readonly Stored[]) => {
    try {
      mkdirSync(dirname(libraryFile()), { recursive: true });
      writeFileAtomically(libraryFile(), JSON.stringify({ version: 1, items }, null, 2));
    } catch {
      // The use of a file must not fail for want of a note about it.
    }
  };
  const isOther =
    (filePath: string) =>
    (item: Stored): boolean =>
      item.filePath.toLowerCase() !== filePath.toLowerCase();

  return {
    list: (): Promise<MediaLibraryItem[]> =>
      Promise.all(
        read().map(async (item) => {
          const { filePath, fileName, kind, usedAtMs, sizeBytes } = item;
          const size = await fileSize(filePath);
          return {
            filePath,
            fileName: typeof fileName === 'string' && fileName ? fileName : basename(filePath),
            kind: kindOf(kind),
            sizeBytes: size ?? finite(sizeBytes),
            usedAtMs: finite(usedAtMs),
            ...setupOf(item),
            exists: size !== undefined,
          };
        }),
      ),
    /** A file that is gone is remembered, too: the list then shows it as missing. */
    remember: async (given: { filePath: string; kind?: unknown } & MediaSetup): Promise<void> => {
      const { filePath, kind } = given;
      const sizeBytes = (await fileSize(filePath)) ?? 0;
      const items = read();
      const entry = {
        filePath,
        fileName: basename(filePath),
        kind: kindOf(kind),
        sizeBytes,
        usedAtMs: now(),
        ...setupOf(
          given,
          items.find((item) => !isOther(filePath)(item)),
        ),
      };
      write([entry, ...items.filter(isOther(filePath))].slice(0, MAX_LIBRARY_ENTRIES));
    },
    forget: (filePath: string): void => write(read().filter(isOther(filePath))),
  };
};
