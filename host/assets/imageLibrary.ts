import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { copyFile, readdir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve, sep } from 'node:path';
import type { ChosenImage, LibraryImage, ReadImage } from '../../bridge/media/images';
import { COLOUR_TABLE_EXTENSION, IMAGE_FILE_EXTENSIONS } from '../files/localMedia';
import { contentOf, digestOf, withOrdinaryFile } from '../files/ordinaryFiles';
import { uniqueFilePath, writeFileAtomically, writeFileInBackground } from '../files/writing';
import { hasTooManyPixels, TOO_MANY_PIXELS } from './imageSize';

/** `readImage` sends a picture as text. A larger one would block the page. */
export const LARGEST_IMAGE_BYTES = 12 * 1024 * 1024;

/** Filter files travel with every project, so they must be smaller. */
const LARGEST_FILTER_FILE_MB = 8;

export const extensionOf = (path: string): string => extname(path).slice(1).toLowerCase();
export const isImage = (path: string): boolean =>
  IMAGE_FILE_EXTENSIONS.some((extension) => extension === extensionOf(path));

/** The files that the library's folder may hold: pictures, and the LUTs of filters. */
export const isKept = (path: string): boolean => isImage(path) || extensionOf(path) === COLOUR_TABLE_EXTENSION;

const TYPES: Record<string, string> = { jpg: 'jpeg', jpeg: 'jpeg', webp: 'webp', gif: 'gif' };
export const dataAddress = (path: string, bytes: Buffer): string =>
  `data:image/${TYPES[extensionOf(path)] ?? 'png'};base64,${bytes.toString('base64')}`;

/** Most disks allow names of 255 bytes, and an unfinished file has a longer name. */
const LONGEST_NAME_BYTES = 200;

/** The name begins with the time, so that the same picture can be added twice. */
const copyNameOf = (path: string, nowMs: number): string => {
  const extension = extname(path);
  let name = basename(path, extension).replace(/[^\p{L}\p{M}\p{N}._-]+/gu, '-');
  while (Buffer.byteLength(name) > LONGEST_NAME_BYTES) name = [...name].slice(0, -1).join('');
  return `${nowMs}-${name}${extension}`;
};
const shownNameOf = (path: string): string => basename(path).replace(/^\d{10,}-/, '');

type Given = { assetsDir: () => string; libraryFile: () => string; now?: () => number };

/**
 * The Studio's image library. Its folder outlives the program's own data; the list names the pictures that this
 * installation has added. After a reset of the Studio, the library is empty, but saved productions still find their
 * pictures.
 */
export const createImageLibrary = ({ assetsDir, libraryFile, now = Date.now }: Given) => {
  const readNames = (): string[] => {
    let text = '';
    try {
      text = readFileSync(libraryFile(), 'utf8');
      const { names } = JSON.parse(text) as { names?: unknown };
      return Array.isArray(names) ? names.filter((name) => typeof name === 'string' && name !== '') : [];
    } catch {
      // A truncated list still contains most names.
      return [...text.matchAll(/"(\d{10,}-[^"]+)"/g)].map(([, name = '']) => name);
    }
  };
  const writeNames = (names: string[]) => {
    mkdirSync(dirname(libraryFile()), { recursive: true });
    writeFileAtomically(libraryFile(), JSON.stringify({ version: 1, names: [...new Set(names)] }, null, 2));
  };
  const openFolder = () => {
    mkdirSync(assetsDir(), { recursive: true });
    return resolve(assetsDir());
  };

  /** The page names files by their path. Only pictures in the library's own folder may be read or deleted. */
  const copyAt = (filePath: unknown): string | undefined => {
    if (typeof filePath !== 'string' || !filePath) return undefined;
    const path = resolve(filePath);
    return path.startsWith(resolve(assetsDir()) + sep) && isImage(path) && existsSync(path) ? path : undefined;
  };

  /** Copies a file into the library. If the same file is already there, that copy is used. */
  const copyOf = (picked: string, name: string): Promise<string> =>
    withOrdinaryFile(picked, LARGEST_IMAGE_BYTES, async (file, bytes) => {
      const folder = openFolder();
      const digest = await digestOf(file);
      for (const entry of await readdir(folder, { withFileTypes: true })) {
        const path = join(folder, entry.name);
        if (!entry.isFile() || !isKept(path) || (await stat(path)).size !== bytes) continue;
        const known = await withOrdinaryFile(path, LARGEST_IMAGE_BYTES, digestOf).catch(() => undefined);
        if (known === digest) return path;
      }
      const filePath = uniqueFilePath(folder, copyNameOf(name, now()));
      await writeFileInBackground(filePath, contentOf(file));
      return filePath;
    });

  return {
    add: async (picked: string): Promise<ChosenImage> => {
      // Somebody can type a name that the dialog's filter would hide. Such a copy could be neither listed nor deleted.
      if (!isImage(picked)) throw new Error('Use a PNG, JPEG, WEBP or GIF image.');
      if ((await stat(picked)).size > LARGEST_IMAGE_BYTES)
        throw new Error('Image is too large. Please choose a file under 12MB.');
      if (hasTooManyPixels(await readFile(picked))) throw new Error(TOO_MANY_PIXELS);
      const filePath = join(openFolder(), copyNameOf(picked, now()));
      await copyFile(picked, filePath);
      writeNames([basename(filePath), ...readNames()]);
      return { fileName: basename(picked), filePath };
    },
    /** Adds the file of a filter. It does not appear among the pictures. */
    addForFilter: async (picked: string): Promise<string> => {
      const name = basename(picked);
      if (!isKept(picked)) throw new Error('Use a .cube file, or a PNG, JPEG, WEBP or GIF image.');
      const megabytes = (await stat(picked)).size / 2 ** 20;
      if (megabytes > LARGEST_FILTER_FILE_MB)
        throw new Error(
          `${name} is ${Math.round(megabytes)}MB. A LUT or a mask is kept inside the project, so it has to stay under ${LARGEST_FILTER_FILE_MB}MB.`,
        );
      if (isImage(picked) && hasTooManyPixels(await readFile(picked))) throw new Error(TOO_MANY_PIXELS);
      // Links are allowed here, because the operator has chosen the file. Links inside somebody's project are not
      // followed.
      return copyOf(await realpath(picked), name);
    },
    list: async (): Promise<LibraryImage[]> => {
      const folder = openFolder();
      const added = new Set(readNames());
      const files = (await readdir(folder, { withFileTypes: true })).filter(
        (entry) => entry.isFile() && isImage(entry.name) && added.has(entry.name),
      );
      const images = await Promise.all(
        files.map(async ({ name }) => {
          const filePath = join(folder, name);
          const { size, birthtime } = await stat(filePath);
          return { name: shownNameOf(name), filePath, bytes: size, createdAt: birthtime.toISOString() };
        }),
      );
      return images.sort((a, b) => b.createdAt.localeCompare(a.createdAt));
    },
    read: async (filePath: unknown): Promise<ReadImage> => {
      const path = copyAt(filePath);
      if (!path) throw new Error('Scene image is unavailable.');
      if ((await stat(path)).size > LARGEST_IMAGE_BYTES) throw new Error('Image is too large to load.');
      return { fileName: shownNameOf(path), base64: dataAddress(path, await readFile(path)) };
    },
    /** Adds the files of a project, and returns their paths in the library. */
    adopt: async (files: readonly { picked: string; name: string; isListed: boolean }[]): Promise<string[]> => {
      const adopted: string[] = [];
      try {
        for (const { picked, name } of files) adopted.push(await copyOf(picked, name));
      } finally {
        // The list is written once for all files, since each write waits for the disk. It also includes the files
        // before one that failed.
        const names = readNames();
        const unlisted = adopted
          .filter((_, index) => files[index]?.isListed)
          .map((path) => basename(path))
          .filter((name) => !names.includes(name));
        if (unlisted.length > 0) writeNames([...unlisted, ...names]);
      }
      return adopted;
    },
    /**
     * Removes a picture from the list, and returns its file name. The file itself stays for productions that show it.
     */
    remove: async (filePath: unknown): Promise<string> => {
      const path = copyAt(filePath);
      if (!path) throw new Error('The selected image is not in the Studio image library.');
      const removed = basename(path);
      writeNames(readNames().filter((name) => name !== removed));
      return removed;
    },
  };
};
export type ImageLibrary = ReturnType<typeof createImageLibrary>;
