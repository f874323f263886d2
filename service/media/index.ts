/** The media server: it takes a broadcast over WHIP, shows it over WHEP and forwards it to RTMP destinations. */

import { createStandInMediaServer } from '../testing/standInMediaServer';

export type BroadcastVideo = { width: number; height: number; frameRate: number; maxBitrateKbps: number };

/** The whole address, stream key included: never log it. */
export type RtmpDestination = { destinationId: string; url: string };

export type MediaEvent =
  /** The first frames have arrived. */
  | { kind: 'media-started'; broadcastId: string }
  /** 20 seconds without media. */
  | { kind: 'media-lost'; broadcastId: string }
  | {
      kind: 'destination-failed' | 'destination-recovered';
      broadcastId: string;
      destinationId: string;
      message: string;
    };

export type MediaServer = {
  open: (broadcastId: string, video: BroadcastVideo, destinations: RtmpDestination[]) => void;
  setDestinations: (broadcastId: string, destinations: RtmpDestination[]) => void;
  publish: (broadcastId: string, offer: string) => Promise<{ answer: string; resourceId: string }>;
  view: (broadcastId: string, offer: string) => Promise<{ answer: string; resourceId: string }>;
  /** A WHIP or WHEP DELETE; false when unknown. */
  closeResource: (resourceId: string) => Promise<boolean>;
  /** Ends publisher, viewers and forwarding. */
  close: (broadcastId: string) => Promise<void>;
  /** For tests. */
  setForwarding: (broadcastId: string, forwards: { picture: boolean; sound: boolean }) => void;
  dispose: () => Promise<void>;
};

export const createMediaServer: (given: { onEvent: (event: MediaEvent) => void }) => MediaServer =
  createStandInMediaServer;
