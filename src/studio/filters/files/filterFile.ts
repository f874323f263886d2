import { isLutError, type Lut, lutOfPicture, parseCubeLut } from './lut';

/** A file that a filter needs, ready to be used. */
export type FilterFile = { kind: 'lut'; table: Lut } | { kind: 'image'; picture: ImageBitmap };

/** Keeps every value as it is in the file, even under a transparent pixel. */
const AS_IT_IS: ImageBitmapOptions = { colorSpaceConversion: 'none', premultiplyAlpha: 'none' };

const pixelsOf = (picture: ImageBitmap): ImageData => {
  // Read the size first: a closed picture has none.
  const { width, height } = picture;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('this browser cannot create a canvas');
  context.drawImage(picture, 0, 0);
  picture.close();
  return context.getImageData(0, 0, width, height);
};

const read = async (address: string, kind: FilterFile['kind']): Promise<FilterFile> => {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error('the file is no longer there');
  const blob = await answer.blob();
  if (kind === 'image') return { kind, picture: await createImageBitmap(blob) };
  // Systems have no file type for text tables, so the browser reports none.
  const table = blob.type.startsWith('image/')
    ? lutOfPicture(pixelsOf(await createImageBitmap(blob, AS_IT_IS)))
    : parseCubeLut(await blob.text());
  return { kind, table };
};

/** Rejects with a sentence for the operator. Call it in a worker: a large file takes time. */
export const readFilterFile = (address: string, kind: FilterFile['kind']): Promise<FilterFile> =>
  read(address, kind).catch((error: unknown) => {
    if (isLutError(error)) throw error;
    throw new Error(`Could not read this file: ${(error as Error).message || 'unknown error'}`);
  });
