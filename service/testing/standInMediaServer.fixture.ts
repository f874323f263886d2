/*
 * Plays the media server for tests by recording what it is told, without network or media. open
 * and setDestinations fill the map that close empties, and publish reports through onEvent that
 * media has started.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { MediaEvent, MediaServer, RtmpDestination } from '../media';

export type StandIn = MediaServer & {
  destinations: Map<string, RtmpDestination[]>;
  closed: string[];
};

/** Answers like the media server, but carries nothing: an offer counts as media that has started. */
export const createStandInMediaServer = ({ onEvent }: { onEvent: (event: MediaEvent) => void }): StandIn => {
  const destinations = new Map<string, RtmpDestination[]>();
  const resources = new Set<string>();
  const closed: string[] = [];
  const answerTo = async (kind: string, broadcastId: string) => {
    // The first offer for broadcast b, if it publishes, gets publisher-b-1.
    const resourceId = `${kind}-${broadcastId}-${resources.size + 1}`;
    resources.add(resourceId);
    return { answer: 'v=0\r\n', resourceId };
  };
  return {
    destinations,
    closed,
    open: (broadcastId, _video, given) => {
      destinations.set(broadcastId, given);
    },
    setDestinations: (broadcastId, given) => {
      destinations.set(broadcastId, given);
    },
    publish: async (broadcastId) => {
      // Runs after the pending promises, so the caller can have its answer before the event
      // arrives.
      setImmediate(() => onEvent({ kind: 'media-started', broadcastId }));
      return answerTo('publisher', broadcastId);
    },
    receive: () => true,
    view: (broadcastId) => answerTo('viewer', broadcastId),
    closeResource: async (resourceId) => resources.delete(resourceId),
    close: async (broadcastId) => {
      destinations.delete(broadcastId);
      // A real one waits until its destinations have disconnected.
      await sleep(20);
      // Noted after the wait, while the destinations go at once: a broadcast listed here has
      // finished closing.
      closed.push(broadcastId);
    },
    setForwarding: () => {},
    forgetViewers: () => {},
    dropConnections: () => {},
    dispose: async () => {},
  };
};
