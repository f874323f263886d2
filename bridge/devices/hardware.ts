import { call, event, type Result } from '../declaration';

export type EncoderPreparation = Result<{
  encoder: string;
  /** True for one of the computer's hardware encoders, false for x264. */
  hardware: boolean;
  /** The page was told to wait. */
  required: boolean;
  timedOut: boolean;
  durationMs: number;
  /** How the encoder is known to work, or why there is none. */
  source: 'override' | 'cache' | 'verified' | 'fallback' | 'timeout';
}>;

export type HardwareStatus = {
  /** Every encoder that FFmpeg lists has been tested. */
  ready: boolean;
  /** x264 first, then the hardware encoders that have passed. */
  verifiedEncoders: string[];
  /** The encoder of the latest stream that FFmpeg sent. */
  selectedEncoder: string;
};

export const hardware = {
  domain: 'hardware',
  members: {
    prepare: call<undefined, EncoderPreparation>(),
    status: call<undefined, HardwareStatus>(),
    onPreparing: event<{ at: number }>(),
  },
};
