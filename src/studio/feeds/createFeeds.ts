import { createStore, type Store, watch } from '../../store';
import { clamp, type Size } from '../composition';
import { createPersonModel } from '../filters';
import { createArea, type Notices, type StudioState } from '../runtime';
import { type Intake, startIntake } from './intake';
import type { FrameReport } from './messages';

export type SourceFeed = {
  /** Increases with every new track of the source. */
  generation: number;
  /** The size of its frames. Absent until the first has arrived. */
  size?: Size;
  /** Its frames may be transparent. */
  hasAlpha?: boolean;
  track: MediaStreamTrack;
  intake: Intake;
  /** The track continues the one before it, so the last picture of that one stays until this one delivers. */
  isContinued?: boolean;
  /** The feed of that last picture. */
  last?: SourceFeed;
};

/** What the page shows of a source. The compositors keep the last picture themselves. */
export const shownFeed = (feed: SourceFeed | undefined): SourceFeed | undefined => feed?.last ?? feed;

/** The newest frame of a source. `sequence` counts all its frames; `arrivedAtMs` is on the page's clock. */
export type HeldFrame = { generation: number; sequence: number; timestampUs: number; arrivedAtMs: number };

type Given = {
  store: Store<StudioState>;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const NO_BLUR =
  'Background blur could not start, so cameras that use it are hidden from viewers. Remove the filter to show them unblurred.';

const rateOf = ({ quality }: StudioState): number => clamp(quality.fps || 30, 1, 60);

/** The way in for every moving picture: one intake for each track, shared by everyone who shows it. */
export const createFeeds = ({ store, notices, addLog }: Given) => {
  const sources = createStore<Readonly<Record<string, SourceFeed>>>({});
  const reports = new WeakMap<MediaStreamTrack, FrameReport & { arrivedAtMs: number }>();
  const resting = new WeakSet<MediaStreamTrack>();
  let lastGeneration = 0;
  const person = createPersonModel(() => {
    addLog(`[filters] ${NO_BLUR}`);
    notices.showNoticeModal({ title: 'Background blur is not available', text: NO_BLUR });
  });
  /** Every intake that needs a missing file reports it, so each message is logged only once. */
  const toldFailures = new Set<string>();
  const tellFilterFailure = (message: string) => {
    if (!toldFailures.has(message)) addLog(`[filters] ${message}`);
    toldFailures.add(message);
  };

  const feedOfTrack = (track: MediaStreamTrack) =>
    Object.values(sources.getState()).find((feed) => feed.track === track);

  /** Changes the feed of every source that shows the track. */
  const changeFeeds = (track: MediaStreamTrack, change: Partial<SourceFeed>) =>
    sources.update((feeds) =>
      Object.fromEntries(
        Object.entries(feeds).map(([id, feed]) => [id, feed.track === track ? { ...feed, ...change } : feed]),
      ),
    );

  /** Another source may show the same track, and the page still its last picture. */
  const endUnused = ({ track, intake }: SourceFeed) => {
    if (Object.values(sources.getState()).some((feed) => feed.track === track || feed.last?.track === track)) return;
    intake.end();
    reports.delete(track);
  };

  const noteFrame = (track: MediaStreamTrack, report: FrameReport) => {
    const before = reports.get(track);
    const { size, hasAlpha } = report;
    reports.set(track, { ...report, arrivedAtMs: performance.now() });
    const isSame = before?.size.width === size.width && before.size.height === size.height;
    if (isSame && before.hasAlpha === hasAlpha) return;
    const replaced = Object.values(sources.getState()).flatMap((feed) => (feed.track === track && feed.last) || []);
    changeFeeds(track, { size, hasAlpha, last: undefined });
    replaced.forEach(endUnused);
  };

  const openIntake = (sourceId: string, track: MediaStreamTrack): Intake => {
    const intake = startIntake({
      track,
      onFrame: (report) => noteFrame(track, report),
      onError: (message) => addLog(`[feeds] the intake of ${sourceId} failed: ${message}`),
      onFilterFailed: tellFilterFailure,
      person,
      onLost: () => {
        if (!feedOfTrack(track)) return;
        addLog(`[feeds] the intake of ${sourceId} has stopped and is replaced.`);
        changeFeeds(track, { intake: openIntake(sourceId, track) });
      },
    });
    intake.setRate(rateOf(store.getState()));
    if (resting.has(track)) intake.setResting(true);
    return intake;
  };

  const openFeed = (sourceId: string, track: MediaStreamTrack): SourceFeed => {
    const generation = ++lastGeneration;
    const shared = feedOfTrack(track);
    return shared ? { ...shared, generation } : { generation, track, intake: openIntake(sourceId, track) };
  };

  const setTrack = (sourceId: string, track: MediaStreamTrack | null, { isContinued = false } = {}) => {
    const { [sourceId]: before, ...others } = sources.getState();
    if ((before?.track ?? null) === track) return;
    if (track?.readyState === 'live') {
      const feed = openFeed(sourceId, track);
      // Another source may show this track already. Its picture is there, and will not be announced again.
      const last = isContinued && !feed.size ? shownFeed(before) : undefined;
      sources.update(() => ({ ...others, [sourceId]: { ...feed, isContinued, last: last?.size && last } }));
    } else sources.update(() => others);
    for (const feed of [before, before?.last]) if (feed) endUnused(feed);
  };

  const stopFollowingRate = watch(store, rateOf, (fps) => {
    for (const { intake } of Object.values(sources.getState())) intake.setRate(fps);
  });

  return {
    sources,
    /** The code that captures a track also stops it. Without a track the source's layers are not drawn. */
    setTrack,
    /** Pauses a track that nobody shows. It comes back with a new picture, never with the old one. */
    setResting: (track: MediaStreamTrack, isResting: boolean) => {
      if (resting.has(track) === isResting) return;
      resting[isResting ? 'add' : 'delete'](track);
      feedOfTrack(track)?.intake.setResting(isResting);
    },
    /** At most a tenth of a second old. */
    heldFrame: (sourceId: string): HeldFrame | undefined => {
      const feed = sources.getState()[sourceId];
      const report = feed && reports.get(feed.track);
      if (!report) return undefined;
      const { sequence, timestampUs, arrivedAtMs } = report;
      return { generation: feed.generation, sequence, timestampUs, arrivedAtMs };
    },
    /** The whole picture as it is now, in its own size or in the given one. */
    readPixels: async (sourceId: string, size?: Size) => sources.getState()[sourceId]?.intake.readPixels(size),
    dispose: () => {
      stopFollowingRate();
      for (const sourceId of Object.keys(sources.getState())) setTrack(sourceId, null);
      person.dispose();
    },
  };
};
export type Feeds = ReturnType<typeof createFeeds>;
export const useFeeds = createArea<Feeds>('feeds');
