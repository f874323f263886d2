import { call, event, type Result } from '../declaration';

export type EncoderPreparation = Result<{
  encoder: string;
  /** Whether it is one of the computer's own, and not x264. */
  hardware: boolean;
  /** The page was told to wait. */
  required: boolean;
  timedOut: boolean;
  durationMs: number;
  /** How it is known to work, or why there is none. */
  source: 'override' | 'cache' | 'verified' | 'fallback' | 'timeout';
}>;

export type HardwareStatus = {
  /** Every encoder that FFmpeg lists has its verdict. */
  ready: boolean;
  /** x264 first, then those of the computer that have passed. */
  verifiedEncoders: string[];
  /** Of the newest stream that FFmpeg has sent. */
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
