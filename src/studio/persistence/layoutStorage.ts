import { isEmbeddedImage } from '../composition';

/** Browsers store about 5 MB for a whole site, and other records need their share. */
export const LAYOUT_STORAGE_BUDGET_BYTES = 3_500_000;

export const utf8ByteLength = (text: string): number => new TextEncoder().encode(text).length;

export const stripEmbeddedImages = (value: unknown): { value: unknown; stripped: number } => {
  let stripped = 0;
  const copyOf = (given: unknown): unknown => {
    if (isEmbeddedImage(given)) {
      stripped += 1;
      return '';
    }
    if (Array.isArray(given)) return given.map(copyOf);
    if (typeof given !== 'object' || given === null) return given;
    return Object.fromEntries(Object.entries(given).map(([name, member]) => [name, copyOf(member)]));
  };
  return { value: copyOf(value), stripped };
};

export type EncodedLayout = { json: string; bytes: number; strippedAssets: number; note?: string };

const withoutImages = (value: unknown, noteFor: (stripped: number) => string): EncodedLayout => {
  const { value: rest, stripped } = stripEmbeddedImages(value);
  const json = JSON.stringify(rest);
  return { json, bytes: utf8ByteLength(json), strippedAssets: stripped, note: noteFor(stripped) };
};

const kilobytes = (bytes: number): string => `${Math.round(bytes / 1024)}KB`;

/**
 * If the production is too large, it is saved without its embedded pictures. They take the most room, and can be added
 * again.
 */
export const encodeLayoutWithinBudget = (value: unknown, budget = LAYOUT_STORAGE_BUDGET_BYTES): EncodedLayout => {
  const json = JSON.stringify(value);
  const bytes = utf8ByteLength(json);
  // Copying a large production takes a while, and usually nothing has to be left out.
  if (bytes <= budget || !json.includes('"data:')) return { json, bytes, strippedAssets: 0 };
  return withoutImages(
    value,
    (stripped) =>
      `the saved layout was ${kilobytes(bytes)}, over the ${kilobytes(budget)} storage budget; ` +
      `${stripped} embedded image(s) were dropped so the rest of the production could be saved`,
  );
};

export type StoredLayout = { ok: boolean; bytes: number; strippedAssets: number; note?: string; error?: string };

export const storeLayout = (
  storage: Pick<Storage, 'setItem'>,
  key: string,
  value: unknown,
  budget?: number,
): StoredLayout => {
  const store = ({ json, ...told }: EncodedLayout): StoredLayout => {
    storage.setItem(key, json);
    return { ok: true, ...told };
  };
  const encoded = encodeLayoutWithinBudget(value, budget);
  try {
    return store(encoded);
  } catch {
    // Other records may have filled the storage. Try again without the pictures.
  }
  try {
    const refused = (stripped: number) =>
      `storage refused the saved layout; ${stripped} embedded image(s) were dropped and the rest of the production was saved`;
    return store(withoutImages(value, refused));
  } catch (failure) {
    const error = (failure as Error)?.message || 'storage refused the saved layout';
    return { ok: false, bytes: encoded.bytes, strippedAssets: 0, error };
  }
};
