/*
 * Lets the operator pick a logo file, checks it, and returns it as a data address together with
 * its pixel size. The checks go from cheap to costly: size on disk, pixel count, then extension
 * and dimensions. Nothing is uploaded here; the upload is a separate request, registered through
 * registerLogoHandlers on the same bridge.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { WatermarkChoice } from '../../bridge/broadcast/watermark';
import type { FileChoice } from '../../shell/index';
import { dataAddress, extensionOf } from '../assets/imageLibrary';
import { hasTooManyPixels, TOO_MANY_PIXELS } from '../assets/imageSize';
import { fileFailure } from '../files/failures';
import type { Shared } from '../shared';
import { type GivenForLogo, registerLogoHandlers } from './logoHandlers';
import { validateWatermarkImage, WATERMARK_EXTENSIONS } from './watermarkImage';

/**
 * 6,291,456 bytes, and a file of exactly this size is still accepted. Base64 adds a third, which
 * gives about 8.4 million characters.
 */
const LARGEST_BYTES = 6 * 1024 * 1024;

const CHOICE: FileChoice = {
  title: 'Choose Stream Watermark',
  filter: { name: 'PNG, JPEG or WEBP', extensions: WATERMARK_EXTENSIONS },
};

type Given = GivenForLogo & Pick<Shared, 'chooseFile'>;

/** Handles the operator's own logo: choosing a picture, and storing it at the service. */
export const registerWatermarkHandlers = ({ chooseFile, ...given }: Given): void => {
  const chooseImage = async (): Promise<WatermarkChoice> => {
    const filePath = await chooseFile(CHOICE);
    if (!filePath) return { ok: false, canceled: true, message: '' };
    // The size comes from the file system, so a huge file is refused before any of it is loaded
    // into memory.
    if ((await stat(filePath)).size > LARGEST_BYTES)
      return { ok: false, message: 'Image is too large. Please choose a file under 6MB.' };
    const buffer = await readFile(filePath);
    if (hasTooManyPixels(buffer)) return { ok: false, message: TOO_MANY_PIXELS };
    const checked = validateWatermarkImage({ extension: extensionOf(filePath), buffer });
    if (!checked.ok) return { ok: false, code: checked.code, message: checked.message };
    // One data address serves as both the upload content and the preview.
    const base64 = dataAddress(filePath, buffer);
    const { width, height } = checked;
    return { ok: true, fileName: basename(filePath), filePath, base64, previewUrl: base64, width, height };
  };

  // stat and readFile reject when, for example, the file has vanished since it was picked. The
  // page then gets a refusal like any other.
  given.bridge.answer('watermark', 'chooseImage', () =>
    chooseImage().catch((error) => ({ ok: false, message: fileFailure(error, 'Unable to choose image.') })),
  );
  registerLogoHandlers(given);
};
