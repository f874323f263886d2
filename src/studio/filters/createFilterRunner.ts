import { createPictureCache } from '../../pictureCache';
import { type FilterFile, readFilterFile } from './files/filterFile';
import type { PersonFinder } from './person/personFinder';
import { type PersonMask, passOf } from './pixels/passes';
import { openPixelMemory, type Pass, type PixelMemory } from './pixels/pixelMemory';
import { activeSourceFilters, filterAsset, type SourceFilter } from './sourceFilters';

type Given = {
  person: PersonFinder;
  readFile?: typeof readFilterFile;
  /** A picture that had to wait can be shown now. */
  onReady: () => void;
  /** A filter is left out from now on. */
  onFailure: (message: string) => void;
};

/**
 * An entry is dropped after this many pictures without it. A file is kept longer, because its layer is hidden while the
 * file is read again. A pass is made again within a frame, and may be large.
 */
const PICTURES_WITHOUT = { file: 300, pass: 10 };

const isBlur = ({ kind }: SourceFilter): boolean => kind === 'backgroundBlur';

type NeededFile = { file?: FilterFile; isFailed?: true };

/** Runs the chains of one source, in a worker. All chains share its picture. */
export const createFilterRunner = ({ person, readFile = readFilterFile, onReady, onFailure }: Given) => {
  const files = createPictureCache<NeededFile>(PICTURES_WITHOUT.file);
  const passes = createPictureCache<Pass | undefined>(PICTURES_WITHOUT.pass);
  const failed = new Set<string>();
  /** Keyed by size. A memory is large, and is dropped when no chain needs it. */
  const memories = createPictureCache<PixelMemory>(PICTURES_WITHOUT.pass);
  let loadedInto: PixelMemory | undefined;
  let mask: PersonMask | undefined;

  const fail = (key: string, filter: SourceFilter, error: unknown) => {
    if (failed.has(key)) return;
    failed.add(key);
    const outcome = isBlur(filter) ? 'cannot be drawn, and its picture is not shown' : 'is skipped';
    onFailure(`"${filter.name}" ${outcome}: ${(error as Error).message}`);
  };

  const fileOf = (filter: SourceFilter): NeededFile => {
    const needed = filterAsset(filter);
    if (!needed) return {};
    return files.use(needed.address, () => {
      const entry: NeededFile = {};
      readFile(needed.address, needed.kind)
        .then(
          (file) => {
            entry.file = file;
          },
          (error: unknown) => {
            entry.isFailed = true;
            fail(needed.address, filter, error);
          },
        )
        .then(onReady);
      return entry;
    });
  };

  return {
    /** Drops what the last pictures did not need. */
    nextPicture: () => {
      files.next();
      passes.next();
      memories.next();
      loadedInto = undefined;
    },
    /**
     * Returns the filtered picture, which is valid until the next call. `undefined` while a file is being read or the
     * person has not been found, and if the room cannot be blurred: the picture might show something that nobody is
     * meant to see.
     */
    run: async (picture: ImageData, chain: readonly SourceFilter[]): Promise<ImageData | undefined> => {
      const filters = activeSourceFilters(chain).map((filter) => ({ filter, needed: fileOf(filter) }));
      if (filters.some(({ filter, needed }) => filterAsset(filter) && !needed.file && !needed.isFailed))
        return undefined;
      const hasBlur = filters.some(({ filter }) => isBlur(filter));
      mask = hasBlur ? await person.find(picture) : undefined;
      if (hasBlur && !mask) return undefined;

      /** A blur is missing, so the picture must not be shown. */
      let isBare = false;
      const leaveOut = (key: string, filter: SourceFilter) => (error: unknown) => {
        isBare ||= isBlur(filter);
        fail(key, filter, error);
      };
      const { width, height } = picture;
      const prepared = filters.flatMap(({ filter, needed: { file, isFailed } }) => {
        const key = JSON.stringify([filter.kind, filter.settings, width, height]);
        if (isFailed || (failed.has(key) && !isBlur(filter))) return [];
        try {
          const given = { size: { width, height }, file, person: () => mask as PersonMask };
          const pass = passes.use(key, () => passOf(filter, given));
          return pass ? { pass, onFailed: leaveOut(key, filter) } : [];
        } catch (error) {
          leaveOut(key, filter)(error);
          return [];
        }
      });
      if (prepared.length === 0) return isBare ? undefined : picture;
      let result = picture;
      try {
        const memory = memories.use(`${width}x${height}`, () => openPixelMemory(width, height));
        if (loadedInto !== memory) memory.load(picture.data);
        loadedInto = memory;
        result = memory.run(prepared);
      } catch (error) {
        // The computer has no memory left for the picture.
        for (const { onFailed } of prepared) onFailed(error);
      }
      return isBare ? undefined : result;
    },
  };
};
export type FilterRunner = ReturnType<typeof createFilterRunner>;
