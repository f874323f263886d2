/*
 * Lets the operator pick an image, checks it and returns it as a data address with its dimensions.
 * Cancelling and a refused image come back as results, but errors from `readPicture` reach the
 * caller as exceptions.
 */
import type { WatermarkChoice } from '../../bridge/broadcast/watermark';
import { validateWatermarkImage } from '../../host/watermark/watermarkImage';
import { chooseFile } from '../chooseFile';
import { dataAddressOf, LOGO_TYPES, readPicture } from './pictureFiles';

/** Chooses the operator's own logo. The service keeps it, so it is not stored here. */
export const chooseLogo = async (): Promise<WatermarkChoice> => {
  const file = await chooseFile(LOGO_TYPES);
  if (!file) return { ok: false, canceled: true, message: '' };
  const buffer = await readPicture(file, { types: LOGO_TYPES, largestMegabytes: 6 });
  // The type `image/png` gives the extension `png`, whatever the file is called.
  const checked = validateWatermarkImage({ extension: file.type.replace('image/', ''), buffer });
  if (!checked.ok) return { ok: false, code: checked.code, message: checked.message };
  const base64 = await dataAddressOf(file);
  const { width, height } = checked;
  return { ok: true, fileName: file.name, filePath: '', base64, previewUrl: base64, width, height };
};
