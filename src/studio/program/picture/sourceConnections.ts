import type { Feeds, SourceFeed } from '../../feeds';
import type { ToCompositor } from './messages';

/** Keeps a compositor connected to every source that has a track. Returns the function that ends this. */
export const followSources = (
  sources: Feeds['sources'],
  tell: (message: ToCompositor, transfer?: Transferable[]) => void,
): (() => void) => {
  const connections = new Map<string, { feed: SourceFeed; close: () => void }>();

  const follow = () => {
    const feeds = sources.getState();
    for (const [sourceId, { feed, close }] of connections) {
      const now = feeds[sourceId];
      if (now?.intake === feed.intake) continue;
      close();
      connections.delete(sourceId);
      // If only the intake is new, the last picture stays until the new one delivers.
      if (!now || (now.track !== feed.track && !now.isContinued)) tell({ kind: 'source', sourceId });
    }
    for (const [sourceId, feed] of Object.entries(feeds)) {
      if (connections.has(sourceId)) continue;
      const { port, close } = feed.intake.connect();
      connections.set(sourceId, { feed, close });
      tell({ kind: 'source', sourceId, port }, [port]);
    }
  };
  follow();
  const stopFollowing = sources.subscribe(follow);

  return () => {
    stopFollowing();
    for (const { close } of connections.values()) close();
  };
};
