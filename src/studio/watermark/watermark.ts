/*
 * Decides which logo the audience sees and where it sits in the picture. A draft is first resolved
 * to an address and a kind; the kind, with the image size if known, then sets the box into which
 * the logo is scaled. Preview placement only turns quality settings into pixels and leaves the
 * rest to the general calculation.
 */
import { DEFAULT_VARNELO_WATERMARK_URL } from '../../../bridge/account/auth';
import type { OutputQuality } from '../scenes';
import type { WatermarkDraft } from './state';

/** The product's own logo is one of Studio's files. The service's address shows the same picture. */
const PRODUCT_PICTURE = '/varnelo-wordmark.svg';
const PRODUCT_FILE_NAMES = ['varnelo.jpeg', 'varnelo-v2.png'];
const PRODUCT_WATERMARK_SIZE = { width: 590, height: 96 };

export type WatermarkKind = 'varnelo' | 'custom';

/**
 * Query and fragment go first, because a slash inside them would shift the last segment:
 * `own.png?from=/varnelo-v2.png` would pass as the product's logo.
 */
export const isProductWatermarkUrl = (url: string): boolean =>
  PRODUCT_FILE_NAMES.includes(
    url
      .replace(/[?#].*$/s, '')
      .split('/')
      .at(-1) ?? '',
  );

export const usesDefaultWatermark = ({
  base64,
  watermarkURL,
}: Pick<WatermarkDraft, 'base64' | 'watermarkURL'>): boolean =>
  !base64 && (!watermarkURL || isProductWatermarkUrl(watermarkURL));

/** The logo that the audience will see, if there is one. */
export const resolveWatermarkDisplay = (draft: WatermarkDraft): { url: string; kind: WatermarkKind } | undefined => {
  if (!draft.displayLogo) return undefined;
  if (usesDefaultWatermark(draft)) return { url: PRODUCT_PICTURE, kind: 'varnelo' };
  // A picture chosen but not yet uploaded wins over the saved address.
  return { url: draft.base64 || draft.watermarkURL, kind: 'custom' };
};

export const withDefaultWatermark = (draft: WatermarkDraft): WatermarkDraft => ({
  ...draft,
  watermarkURL: DEFAULT_VARNELO_WATERMARK_URL,
  base64: '',
  localFileName: 'VarNelo Default Watermark',
  localFilePath: '',
  dirty: true,
});

type Placed = { kind: WatermarkKind; imageWidth?: number; imageHeight?: number };
type Output = { outputWidth: number; outputHeight: number };

/** In the top right corner, as the media server lays it over the broadcast. */
export const watermarkPlacement = ({ outputWidth, outputHeight, kind, imageWidth, imageHeight }: Output & Placed) => {
  // Measuring by the short side gives portrait and landscape the same logo size.
  const short = Math.max(0, Math.min(outputWidth, outputHeight));
  const boxWidth = (kind === 'varnelo' ? 0.35 : 0.3) * short;
  const boxHeight = 0.16 * short;
  const unknown = kind === 'varnelo' ? PRODUCT_WATERMARK_SIZE : { width: 1, height: 1 };
  const image = imageWidth && imageHeight ? { width: imageWidth, height: imageHeight } : unknown;
  // The smaller ratio keeps the proportions and fits both limits. A 500x500 logo at 1080 has a box
  // of 324 by 172.8, so the height decides and it becomes 173x173. Small images are enlarged too.
  const scale = Math.min(boxWidth / image.width, boxHeight / image.height);
  const margin = Math.round(0.04 * short);
  return {
    outputWidth,
    outputHeight,
    boxWidth,
    boxHeight,
    overlayWidth: Math.round(image.width * scale),
    overlayHeight: Math.round(image.height * scale),
    right: margin,
    top: margin,
  };
};

type Quality = Pick<OutputQuality, 'orientation' | 'resolution'>;

export const watermarkPreviewPlacement = ({ orientation, resolution, ...placed }: Quality & Placed) => {
  // Any resolution other than 1280x720 is placed as 1920x1080.
  const [long, short] = resolution === '1280x720' ? [1280, 720] : [1920, 1080];
  const [outputWidth, outputHeight] = orientation === 'portrait' ? [short, long] : [long, short];
  return watermarkPlacement({ outputWidth, outputHeight, ...placed });
};
