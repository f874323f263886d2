/*
 * Collects figures while a stream is on air and turns them into reports that survive a closed
 * page. `begin` opens a report, `tick` samples it and regularly stores a draft, and `end` moves
 * the final version into `ended`, from where `sendEnded` delivers it. Reports in `ended` and the
 * open draft are written to the storage together. A report leaves `ended` when `send` returns
 * true, so a failed one stays for a later attempt.
 */
import type { BroadcastReport } from '../../../bridge/app/analytics';
import type { Composition } from '../composition';
import type { Store, StudioState } from '../runtime';
import type { UsageHappening } from './events';
import { platformOf } from './platforms';
import { createBroadcastReport } from './report/broadcastReport';
import type { Draft, UsageStorage } from './usageStorage';

/**
 * A page that dies loses at most about this much of the figures, as long as `tick` is called as
 * expected.
 */
const DRAFT_EVERY_MS = 10_000;

type Given = {
  store: Store<StudioState>;
  sessionId: string;
  onAir: () => Composition;
  webinarLayout: () => string;
  storage: Pick<UsageStorage, 'drafts' | 'keepDrafts'>;
  isOnline: () => Promise<boolean>;
  send: (report: BroadcastReport, how: { draft: boolean }) => Promise<boolean>;
};

/**
 * Keeps a report for each stream that was on air until the service has accepted it. It may be sent again: the last one
 * counts.
 */
export const createBroadcastReports = ({ store, sessionId, storage, isOnline, send, ...given }: Given) => {
  /** By stream id. A draft without an end reason was left by a page that died. */
  const ended = new Map<string, Draft>(
    storage.drafts().map((draft) => {
      const endReason = draft.report.endReason || 'app_closed';
      return [draft.report.streamId, { ...draft, report: { ...draft.report, endReason } }];
    }),
  );
  // The stream on air. `draft` is missing until the first tick, and until then nothing of this
  // stream is stored.
  let open:
    | { streamId: string; report: ReturnType<typeof createBroadcastReport>; draftedAt: number; draft?: Draft }
    | undefined;
  // Remembers a preset that was loaded while no stream was on air, for the next report.
  let hasLoadedPreset = false;
  let isSending = false;
  // Set by `close`. From then on nothing is written, so a delivery that is still running cannot
  // change what was stored last.
  let isOver = false;

  const keep = () => {
    if (!isOver) storage.keepDrafts([...ended.values(), ...(open?.draft ? [open.draft] : [])], { now: false });
  };
  // Also adds the platforms that receive the stream at this moment to the report. Since this
  // happens with each draft, a destination that is removed later has already been counted.
  const draftOf = ({ streamId, report }: NonNullable<typeof open>, endReason: string | null): Draft => {
    const { destinations, veroDestinationIds, system, remoteProduction } = store.getState();
    const isWebinar = system === 'varbinar';
    const receiving = destinations.filter(({ id }) => veroDestinationIds.includes(id));
    report.addPlatforms(receiving.map(platformOf));
    return {
      savedAt: Date.now(),
      report: {
        streamId,
        sessionId,
        endReason,
        broadcastSource: report.hasEncoder() ? 'external' : 'camera',
        studioSystem: isWebinar ? 'varbinar' : 'varnelo',
        inputType: report.inputType(),
        usage: {
          ...report.usage(performance.now()),
          ...(isWebinar && {
            varbinar: {
              layout: given.webinarLayout(),
              meetingMode: remoteProduction?.webinar?.everyoneOnStage === true,
            },
          }),
        },
      },
    };
  };

  const sendEnded = async () => {
    // One delivery at a time, or the same report could be sent twice in parallel.
    if (isSending || ended.size === 0) return;
    isSending = true;
    try {
      if (!(await isOnline())) return;
      for (const [streamId, { report }] of ended) {
        if (isOver) return;
        // A report that the service refuses must not hold up the others.
        if (await send(report, { draft: false })) ended.delete(streamId);
      }
      keep();
    } finally {
      isSending = false;
    }
  };

  const end = (reason: string) => {
    if (!open) return;
    // The final version has to be in `ended` before `open` is cleared and `keep` runs: the stored
    // list then goes straight from the draft to the final report.
    ended.set(open.streamId, draftOf(open, reason));
    open = undefined;
    keep();
  };

  return {
    streamId: () => open?.streamId,
    begin: (streamId: string) => {
      open = {
        streamId,
        report: createBroadcastReport(store.getState().quality, hasLoadedPreset),
        draftedAt: Number.NEGATIVE_INFINITY,
      };
      // Used up by this report, so that the next stream does not count the same preset.
      hasLoadedPreset = false;
      open.report.sample(given.onAir(), store.getState(), performance.now());
    },
    end: (reason: string) => {
      end(reason);
      sendEnded();
    },
    count: (happening: UsageHappening) => {
      if (open) open.report.count(happening, store.getState().isVero);
      else hasLoadedPreset ||= happening.name === 'preset.loaded';
    },
    /** Call this once a second. */
    tick: () => {
      if (!open) return;
      const now = performance.now();
      open.report.sample(given.onAir(), store.getState(), now);
      // `draftedAt` starts at minus infinity, so the first tick already makes a draft.
      if (now - open.draftedAt < DRAFT_EVERY_MS) return;
      open.draftedAt = now;
      open.draft = draftOf(open, null);
      keep();
      // Not awaited, and the answer is not used: the stored draft stays until the stream has
      // ended.
      send(open.draft.report, { draft: true });
    },
    sendEnded,
    /**
     * Ends the current report when the page closes or the operator signs out. If it is not accepted now, the next start
     * sends it.
     */
    close: (reason: string) => {
      const streamId = open?.streamId;
      end(reason);
      // Comes after `end`, which still has to store the final report.
      isOver = true;
      const last = streamId && ended.get(streamId);
      // Stays in `ended` and in the storage whatever the answer is, because the page may be gone
      // before it arrives.
      if (last) send(last.report, { draft: false });
    },
  };
};
