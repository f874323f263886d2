import type { LibraryImage } from '../../bridge/media/images';
import type { Table } from '../database';

export type KeptPicture = LibraryImage & {
  file: Blob;
  /** Unlisted pictures belong to a filter, or were deleted. They stay while a production uses them. */
  isListed: boolean;
  /** Early versions did not save this. */
  accountId?: string;
};
export type PictureTable = Pick<Table<KeptPicture>, 'get' | 'all' | 'put' | 'take'>;

/** The pictures that the operator has imported. Layers and filters refer to them by path, as on the desktop. */
export const createPictureLibrary = (table: PictureTable, signedInId: () => string | undefined) => {
  const files = new Map<string, Blob>();
  const addresses = new Map<string, string>();
  const all = () => table.all();
  /** A picture without an account goes to the first one that asks, as on the desktop. */
  const own = async (): Promise<KeptPicture[]> => {
    const accountId = signedInId() ?? '';
    const listed = (await all()).filter(({ isListed }) => isListed);
    if (accountId)
      for (const picture of listed.filter((one) => !one.accountId)) await table.put({ ...picture, accountId });
    return listed.filter((one) => (one.accountId || accountId) === accountId);
  };

  const pictureAt = async (filePath: string): Promise<KeptPicture> => {
    const found = await table.get(filePath);
    if (!found) throw new Error('Scene image is unavailable.');
    return found;
  };
  return {
    /**
     * Must run before the page shows any picture. The browser reads a file from its disk only when the page loads it.
     */
    open: async (): Promise<void> => {
      for (const { filePath, file } of await all()) files.set(filePath, file);
    },
    addressOf: (filePath: string): string | undefined => {
      const file = files.get(filePath);
      const address = addresses.get(filePath) ?? (file && URL.createObjectURL(file));
      if (address) addresses.set(filePath, address);
      return address;
    },
    /** The browser stores a copy, so moving or changing the original changes nothing here. */
    add: async (file: File, isListed: boolean): Promise<string> => {
      const { name, size: bytes } = file;
      const filePath = `${Date.now()}-${name.replace(/[^A-Za-z0-9._-]+/g, '-')}`;
      const accountId = signedInId() ?? '';
      await table.put({ name, filePath, bytes, createdAt: new Date().toISOString(), file, isListed, accountId });
      files.set(filePath, (await pictureAt(filePath)).file);
      return filePath;
    },
    list: async (): Promise<LibraryImage[]> =>
      (await own())
        .map(({ name, filePath, bytes, createdAt }) => ({ name, filePath, bytes, createdAt }))
        .sort((a, b) => b.createdAt.localeCompare(a.createdAt)),
    read: pictureAt,
    remove: async (filePath: string): Promise<void> => table.put({ ...(await pictureAt(filePath)), isListed: false }),
    /** Deletes unlisted pictures that no production uses. */
    sweep: async (storedTexts: () => Promise<readonly string[]>): Promise<void> => {
      const unlisted = (await all()).filter(({ isListed }) => !isListed);
      if (unlisted.length === 0) return;
      const texts = await storedTexts();
      for (const { filePath } of unlisted)
        if (!texts.some((text) => text.includes(filePath))) await table.take(filePath);
    },
  };
};
export type PictureLibrary = ReturnType<typeof createPictureLibrary>;
