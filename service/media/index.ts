import { randomUUID } from 'node:crypto';
import { cleanup } from 'node-datachannel';
import { type Broadcast, type BroadcastVideo, createBroadcast, type Forwards } from './broadcast';
import type { DestinationState, RtmpDestination } from './destination';

import type { Piece } from './rtmp/flv';

export { isSameTarget } from './forwarding';
export type { BroadcastVideo, Forwards, RtmpDestination };
export type MediaEvent =
  /** The first frames have arrived. */
  | { kind: 'media-started'; broadcastId: string }
  /** Nothing has arrived for 20 seconds. */
  | { kind: 'media-lost'; broadcastId: string }
  | {
      kind: `destination-${DestinationState['kind']}`;
      broadcastId: string;
      destinationId: string;
      message: string;
    };
export type Answer = { answer: string; resourceId: string };
export type MediaServer = {
  open: (broadcastId: string, video: BroadcastVideo, destinations: RtmpDestination[]) => void;
  setDestinations: (broadcastId: string, destinations: RtmpDestination[]) => void;
  /** Replaces the broadcast's publisher, if it has one. Fails if the offer cannot be used. */
  publish: (broadcastId: string, offer: string, maxBitrateKbps?: number) => Promise<Answer>;
  view: (broadcastId: string, offer: string) => Promise<Answer>;
  /** From an encoder instead of a browser; false when the broadcast has ended. */
  receive: (broadcastId: string, piece: Piece) => boolean;
  /** Ends one publisher or viewer; false if there is none with this id. */
  closeResource: (resourceId: string) => Promise<boolean>;
  /** Ends publisher, viewers and forwarding. */
  close: (broadcastId: string) => Promise<void>;
  /** Keeps picture or sound from viewers and destinations, or sends them silence. */
  setForwarding: (broadcastId: string, forwards: Forwards) => void;
  /** For tests: the present viewers stay connected, and get nothing more. */
  forgetViewers: (broadcastId: string) => void;
  /** For tests: ends every connection at once, like a failing server. */
  dropConnections: () => void;
  dispose: () => Promise<void>;
};

export const createMediaServer = ({ onEvent }: { onEvent: (event: MediaEvent) => void }): MediaServer => {
  const broadcasts = new Map<string, Broadcast>();
  const resources = new Map<string, { broadcastId: string; end: () => void }>();

  const find = (broadcastId: string): Broadcast => {
    const broadcast = broadcasts.get(broadcastId);
    if (!broadcast) throw new Error('This broadcast is not open.');
    return broadcast;
  };
  const closeResource = async (resourceId: string): Promise<boolean> => {
    const resource = resources.get(resourceId);
    resources.delete(resourceId);
    resource?.end();
    return resource !== undefined;
  };
  const close = async (broadcastId: string) => {
    const broadcast = broadcasts.get(broadcastId);
    broadcasts.delete(broadcastId);
    for (const [id, resource] of resources) if (resource.broadcastId === broadcastId) resources.delete(id);
    await broadcast?.end();
  };

  return {
    open: (broadcastId, video, destinations) => {
      if (broadcasts.has(broadcastId)) throw new Error('This broadcast is open already.');
      const broadcast = createBroadcast({
        video,
        onStarted: () => onEvent({ kind: 'media-started', broadcastId }),
        onLost: () => onEvent({ kind: 'media-lost', broadcastId }),
        onDestination: (destinationId, { kind, message }) =>
          onEvent({ kind: `destination-${kind}`, broadcastId, destinationId, message }),
      });
      broadcasts.set(broadcastId, broadcast);
      broadcast.setDestinations(destinations);
    },
    setDestinations: (broadcastId, destinations) => find(broadcastId).setDestinations(destinations),
    publish: async (broadcastId, offer, maxBitrateKbps) => {
      const broadcast = find(broadcastId);
      const publisher = await broadcast.publish(offer, maxBitrateKbps);
      const resourceId = randomUUID();
      resources.set(resourceId, { broadcastId, end: () => broadcast.leave(publisher) });
      return { answer: publisher.answer, resourceId };
    },
    receive: (broadcastId, piece) => {
      const broadcast = broadcasts.get(broadcastId);
      broadcast?.receive(piece);
      return broadcast !== undefined;
    },
    view: async (broadcastId, offer) => {
      const broadcast = find(broadcastId);
      const resourceId = randomUUID();
      const viewer = await broadcast.view(offer, () => void closeResource(resourceId));
      resources.set(resourceId, { broadcastId, end: () => broadcast.leave(viewer) });
      return { answer: viewer.answer, resourceId };
    },
    closeResource,
    close,
    setForwarding: (broadcastId, forwards) => find(broadcastId).setForwarding(forwards),
    forgetViewers: (broadcastId) => find(broadcastId).forgetViewers(),
    dropConnections: () => {
      for (const resourceId of resources.keys()) closeResource(resourceId);
    },
    dispose: async () => {
      await Promise.all([...broadcasts.keys()].map(close));
      // Without this, the library's threads keep the process alive for another 8 seconds.
      cleanup();
    },
  };
};
