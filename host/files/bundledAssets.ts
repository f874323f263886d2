import { isAbsolute, join, relative, resolve, sep } from 'node:path';

const MODEL_FILES = [/^assets\/vision_wasm_internal-[\w-]+\.(js|wasm)$/, /^models\/selfie_segmenter\.tflite$/];

/**
 * Finds a file of the person-segmentation model in the page bundle. `undefined` for every other address, because a page
 * must not read other files of the installation.
 */
export const resolveBundledAsset = (pageFolder: string, origin: string, address: string): string | undefined => {
  let path: string;
  try {
    const url = new URL(address);
    if (url.origin !== origin) return undefined;
    path = decodeURIComponent(url.pathname).replace(/^\/+/, '');
  } catch {
    return undefined;
  }
  const file = resolve(join(pageFolder, path));
  const inside = relative(resolve(pageFolder), file);
  if (!inside || inside.startsWith('..') || isAbsolute(inside)) return undefined;
  return MODEL_FILES.some((form) => form.test(inside.split(sep).join('/'))) ? file : undefined;
};
