/*
 * Starts a compositor worker and keeps its source ports in step with the feeds. A change of the
 * feeds runs followSources, which compares them with the open connections and tells the worker the
 * differences. The caller gets the far ends of two channels, and a way to take everything down.
 */
import type { Feeds, SourceFeed } from '../../feeds';
import type { FromCompositor, ToCompositor } from './messages';

type Given = {
  sources: Feeds['sources'];
  onMessage: (message: FromCompositor) => void;
  onError: (event: ErrorEvent) => void;
};

/** The page's end of one compositor. It keeps the worker connected to every source that has a track. */
export const startCompositor = ({ sources, onMessage, onError }: Given) => {
  const worker = new Worker(new URL('./compositorWorker.ts', import.meta.url), { type: 'module', name: 'compositor' });
  const connections = new Map<string, { intake: SourceFeed['intake']; close: () => void }>();
  const tell = (message: ToCompositor, transfer: Transferable[] = []) => worker.postMessage(message, transfer);
  worker.onmessage = ({ data }: MessageEvent<FromCompositor>) => onMessage(data);
  worker.onerror = onError;

  const followSources = () => {
    const feeds = sources.getState();
    for (const [sourceId, { intake, close }] of connections) {
      // A source with a new intake is dropped here and connected again by the second loop of the
      // same call, so the worker hears of the removal before it gets the new port.
      if (feeds[sourceId]?.intake === intake) continue;
      close();
      connections.delete(sourceId);
      tell({ kind: 'source', sourceId });
    }
    for (const [sourceId, { intake }] of Object.entries(feeds)) {
      if (connections.has(sourceId)) continue;
      const { port, close } = intake.connect();
      connections.set(sourceId, { intake, close });
      tell({ kind: 'source', sourceId, port }, [port]);
    }
  };
  // Before the first state: a compositor does not wait for a source of which it has not heard.
  followSources();
  const stopFollowing = sources.subscribe(followSources);

  const [painter, outlet] = [new MessageChannel(), new MessageChannel()];
  const ports = { painter: painter.port1, outlet: outlet.port1 };
  tell({ kind: 'start', ...ports, epoch: performance.timeOrigin }, Object.values(ports));

  return {
    painterPort: painter.port2,
    outletPort: outlet.port2,
    end: () => {
      // Unsubscribing comes first, so that no change can open a connection while the others are
      // being closed.
      stopFollowing();
      for (const { close } of connections.values()) close();
      worker.terminate();
    },
  };
};
