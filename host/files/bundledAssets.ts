import { isAbsolute, join, relative, resolve, sep } from 'node:path';

const MODEL_FILES = [/^assets\/vision_wasm_internal-[\w-]+\.(js|wasm)$/, /^models\/selfie_segmenter\.tflite$/];

/**
 * The file behind an address of the person-segmentation model inside the page bundle, or nothing: a page can read no
 * other file of the installation this way.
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
