import { HARDWARE_ENCODERS } from '../stream/encoderArguments';
import type { ChosenEncoder } from '../stream/prepare';
import type { PixelVariant } from './testArguments';

/** What is known of an encoder that FFmpeg lists. Without a variant it has failed. */
export type Verdict = {
  variant?: PixelVariant | undefined;
  /** It works by itself, though perhaps not with the pictures of a page. */
  isCapable: boolean;
  source: 'override' | 'cache' | 'verified';
};
export type Selection = ChosenEncoder & { source: Verdict['source'] | 'fallback'; reason: string };

const reasonFor = (encoder: string, label: string, source: Verdict['source']): string => {
  if (source === 'override') return `forced ${encoder}`;
  return source === 'cache' ? `cached ${label}` : `mjpeg-path via ${label}`;
};

/** Those that work, the preferred first. */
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
