import type { LibraryImage } from '../../bridge/media/images';
import type { Table } from '../database';

export type KeptPicture = LibraryImage & {
  file: Blob;
  /** Others belong to a filter, or have been deleted: they stay for as long as a production names them. */
  isListed: boolean;
  /** Early versions did not note it. */
  accountId?: string;
};
export type PictureTable = Pick<Table<KeptPicture>, 'get' | 'all' | 'put' | 'take'>;

/** The files that the operator has brought in. Layers and filters name them by their path, as on the desktop. */
export const createPictureLibrary = (table: PictureTable, signedInId: () => string | undefined) => {
  const files = new Map<string, Blob>();
  const addresses = new Map<string, string>();
  const all = () => table.all();
  /** What nobody has is the first one's who asks, as on the desktop. */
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
    /** Before the page shows any of them. The browser reads a file from its disk only once somebody loads it. */
    open: async (): Promise<void> => {
      for (const { filePath, file } of await all()) files.set(filePath, file);
    },
    addressOf: (filePath: string): string | undefined => {
      const file = files.get(filePath);
      const address = addresses.get(filePath) ?? (file && URL.createObjectURL(file));
      if (address) addresses.set(filePath, address);
      return address;
    },
    /** The browser copies the file: whoever moves or changes the picked one changes nothing here. */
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
    /** What is off the list goes once no production names it. */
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
