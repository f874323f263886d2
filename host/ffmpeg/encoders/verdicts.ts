import { HARDWARE_ENCODERS } from '../stream/encoderArguments';
import type { ChosenEncoder } from '../stream/prepare';
import type { PixelVariant } from './testArguments';

/** The result of testing an encoder. Without a variant, the encoder has failed. */
export type Verdict = {
  variant?: PixelVariant;
  /** It works by itself, but perhaps not with a page's pictures. */
  isCapable: boolean;
  source: 'override' | 'cache' | 'verified';
};
export type Selection = ChosenEncoder & { source: Verdict['source'] | 'fallback'; reason: string };

const reasonFor = (encoder: string, label: string, source: Verdict['source']): string => {
  if (source === 'override') return `forced ${encoder}`;
  return source === 'cache' ? `cached ${label}` : `mjpeg-path via ${label}`;
};

/** The encoders that passed, the preferred one first. */
export const passedOf = (verdicts: ReadonlyMap<string, Verdict>): Selection[] =>
  [...HARDWARE_ENCODERS].flatMap((encoder) => {
    const { variant, source = 'cache' } = verdicts.get(encoder) ?? {};
    return variant ? [{ encoder, pixel: variant, source, reason: reasonFor(encoder, variant.label, source) }] : [];
  });

export const candidatesLine = (verdicts: ReadonlyMap<string, Verdict>): string =>
  JSON.stringify(
    [...verdicts].map(([encoder, { isCapable, variant }]) => ({
      encoder,
      capabilityOk: isCapable,
      mjpegOk: variant !== undefined,
      variant: variant?.label,
    })),
  );
