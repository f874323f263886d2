import { createHash } from 'node:crypto';
import { extname } from 'node:path';
import {
  isSafeAssetPath,
  type PlannedAsset,
  type ProjectAssetEntry,
  type WantedAsset,
} from '../../bridge/media/projects';
import { type ImageLibrary, isKept, LARGEST_IMAGE_BYTES } from '../assets/imageLibrary';
import { hasTooManyPixels } from '../assets/imageSize';
import { contentOf, digestOf, withOrdinaryFile } from '../files/ordinaryFiles';
import { ProjectRefusal, placeInside, writeInside } from './projectFiles';

/** `undefined` when the text is not a data URL. */
export const bytesFromDataUrl = (dataUrl: string): Buffer | undefined => {
  const [, base64, content] = /^data:[^;,]*(;base64)?,(.*)$/is.exec(dataUrl) ?? [];
  return content === undefined ? undefined : Buffer.from(content, base64 ? 'base64' : 'utf8');
};

const digestAt = (path: string): Promise<string | undefined> =>
  withOrdinaryFile(path, LARGEST_IMAGE_BYTES, digestOf).catch(() => undefined);

type Written = Pick<ProjectAssetEntry, 'byteLength' | 'sha256'>;

/** A picture that cannot be read is left out. If the project's own disk fails, the whole save fails. */
class Unreadable extends Error {}

const writeText = async (target: string, dataUrl: string): Promise<Written> => {
  const bytes = bytesFromDataUrl(dataUrl);
  if (!bytes || bytes.length > LARGEST_IMAGE_BYTES) throw new Unreadable();
  const sha256 = createHash('sha256').update(bytes).digest('hex');
  if ((await digestAt(target)) !== sha256) await writeInside(target, bytes);
  return { byteLength: bytes.length, sha256 };
};

const copyPicture = async (target: string, filePath: string): Promise<Written> => {
  if (!isKept(filePath)) throw new Unreadable();
  let isOpen = false;
  try {
    return await withOrdinaryFile(filePath, LARGEST_IMAGE_BYTES, async (file, byteLength) => {
      const sha256 = await digestOf(file);
      isOpen = true;
      if ((await digestAt(target)) !== sha256) await writeInside(target, contentOf(file));
      return { byteLength, sha256 };
    });
  } catch (error) {
    throw isOpen ? error : new Unreadable();
  }
};

/** Writes a preset's files into its project. Unchanged files are not written again. */
export const writeAssets = async (dir: string, planned: readonly PlannedAsset[]) => {
  const assets: ProjectAssetEntry[] = [];
  const unreadable: string[] = [];
  for (const { path, fileName, kind, filePath, dataUrl = '' } of planned) {
    if (!isSafeAssetPath(path)) throw new ProjectRefusal(`Unsafe asset path: ${path}`);
    const target = await placeInside(dir, path, true);
    try {
      const written = await (filePath ? copyPicture(target, filePath) : writeText(target, dataUrl));
      assets.push({ path, fileName, kind, ...written });
    } catch (error) {
      if (!(error instanceof Unreadable)) throw error;
      unreadable.push(fileName);
    }
  }
  return { assets, unreadable };
};

const readablePicture = async (dir: string, path: string): Promise<string | undefined> => {
  try {
    const source = await placeInside(dir, path);
    return await withOrdinaryFile(source, LARGEST_IMAGE_BYTES, async (file) =>
      hasTooManyPixels(await file.readFile()) ? undefined : source,
    );
  } catch {
    return undefined;
  }
};

/** Files of filters do not appear in the list of pictures. */
const FILTER_FILES = 'assets/filters/';

/**
 * Copies a project's files into the image library, and returns their new paths. Missing and invalid files are left out.
 */
export const takeAssets = async (dir: string, wanted: readonly WantedAsset[], library: Pick<ImageLibrary, 'adopt'>) => {
  const found: (Parameters<ImageLibrary['adopt']>[0][number] & { path: string })[] = [];
  for (const { path, fileName } of wanted) {
    if (!isSafeAssetPath(path) || !isKept(path)) continue;
    const picked = await readablePicture(dir, path);
    // The library recognises pictures by their file extension.
    const name = isKept(fileName) ? fileName : `${fileName}${extname(path)}`;
    if (picked) found.push({ path, picked, name, isListed: !path.startsWith(FILTER_FILES) });
  }
  const places = await library.adopt(found);
  return Object.fromEntries(found.map(({ path }, index) => [path, places[index] ?? '']));
};
