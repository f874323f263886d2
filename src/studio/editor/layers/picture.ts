import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import {
  type Box,
  cropPresentationStyle,
  type Fit,
  FULL_CROP,
  type Size,
  type SourceBox,
  sameCrop,
  suggestPictureFit,
} from '../../composition';
import { type SelectionKey, useSourceTransformActive } from '../../scenes';
import { usePane } from '../pane';

/**
 * Lays out an element that shows a whole picture so that its crop fills the layer. The element gets its full size
 * instead of being scaled: a scale would multiply the browser's rounding errors, and a cropped picture would tremble.
 */
export const croppedPictureStyle = (box: SourceBox, source: Size, scale: number, fit?: Fit): CSSProperties => {
  const { left, top, width, height, scaleX, scaleY, clipPath } = cropPresentationStyle({
    crop: box.crop,
    sourceWidth: source.width,
    sourceHeight: source.height,
    wrapper: { x: 0, y: 0, w: box.w * scale, h: box.h * scale },
    fit,
  });
  const placed = { left, top, width: width * scaleX, height: height * scaleY };
  return sameCrop(box.crop, FULL_CROP) ? placed : { ...placed, clipPath };
};

/** Tells the selection how large the picture of a layer is. */
export const useReportedSize = (key: SelectionKey, size: Size | undefined) => {
  const { sourceSizes } = usePane();
  const { width, height } = size ?? {};
  useEffect(() => {
    if (!width || !height) return;
    sourceSizes.update((sizes) => ({ ...sizes, [key]: { width, height } }));
    return () => sourceSizes.update(({ [key]: _gone, ...others }) => others);
  }, [sourceSizes, key, width, height]);
};

type InitialFit = {
  key: SelectionKey;
  box: SourceBox;
  sourceSize: Size | undefined;
  /** The box only holds the place until the shape of the picture is known. */
  defaultBox?: boolean;
  commit: (fitted: Partial<Box>) => void;
};

/** Gives the box of a new source the shape of its picture, once, and never during a drag. */
export const useInitialCropFit = ({ key, box, sourceSize, defaultBox = false, commit }: InitialFit) => {
  const isFitted = useRef(false);
  const isTransforming = useSourceTransformActive(key);
  const canFit = sourceSize !== undefined && !isTransforming && sameCrop(box.crop, FULL_CROP);
  const reshape = useEffectEvent(() => {
    const shaped = sourceSize && suggestPictureFit(box, sourceSize, box.crop, undefined, { defaultBox });
    if (shaped || defaultBox) commit(shaped ?? {});
  });
  useEffect(() => {
    if (!canFit || isFitted.current) return;
    isFitted.current = true;
    reshape();
  }, [canFit]);
};
