/*
 * Types only: each field of a setup is optional and may be undefined, but a `quality`, once given,
 * needs everything except `audioEnabled`.
 */
import type { DestinationRecord } from './platforms';

export type StreamQuality = {
  resolution: string;
  fps: number;
  videoBitrate: number;
  audioBitrate: number;
  audioEnabled?: boolean;
};

export type Signed = { token?: string; userToken?: string };
export type NamedStream = { streamId?: string; veroStreamId?: string; mediaSessionId?: string };
export type BroadcastSetup = Signed & {
  destinations?: readonly DestinationRecord[];
  streamTitle?: string;
  title?: string;
  isLandscape?: boolean;
  quality?: StreamQuality;
};
