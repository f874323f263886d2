/*
 * Checks and reads picture files that the operator has chosen. Problems are thrown as errors whose
 * text can be shown as it is.
 */
import { hasTooManyPixels, TOO_MANY_PIXELS } from '../../host/assets/imageSize';

export const LOGO_TYPES = 'image/png,image/jpeg,image/webp';
export const IMAGE_TYPES = `${LOGO_TYPES},image/gif`;

export const checkSize = ({ size }: File, largestMegabytes: number): void => {
  if (size === 0) throw new Error('The selected image is empty.');
  // With a limit of 6, a file of exactly 6,291,456 bytes still passes.
  if (size > largestMegabytes * 2 ** 20)
    throw new Error(`Image is too large. Choose a file under ${largestMegabytes}MB.`);
};

/** Returns the file's bytes, or fails with a message for the operator. */
export const readPicture = async (
  file: File,
  { types, largestMegabytes }: { types: string; largestMegabytes: number },
): Promise<Uint8Array> => {
  // An operator can choose a file that the dialog's filter excludes.
  if (!types.split(',').includes(file.type)) throw new Error('Choose a PNG, JPEG or WebP image.');
  // Comes before reading, so that a huge file is never loaded into memory.
  checkSize(file, largestMegabytes);
  const content = await file.arrayBuffer().catch(() => {
    throw new Error('The selected file could not be read.');
  });
  const bytes = new Uint8Array(content);
  // A small file can still unpack to a huge picture, so the size in bytes is not enough.
  if (hasTooManyPixels(bytes)) throw new Error(TOO_MANY_PIXELS);
  return bytes;
};

export const dataAddressOf = async (file: Blob): Promise<string> => {
  const reader = new FileReader();
  const isRead = new Promise((resolve, reject) => {
    reader.addEventListener('load', resolve);
    reader.addEventListener('error', () => reject(reader.error));
  });
  reader.readAsDataURL(file);
  await isRead;
  return String(reader.result);
};
