import type { BroadcastReport } from '../../../bridge/app/analytics';
import type { Composition } from '../composition';
import type { Store, StudioState } from '../runtime';
import type { UsageHappening } from './events';
import { platformOf } from './platforms';
import { createBroadcastReport } from './report/broadcastReport';
import type { Draft, UsageStorage } from './usageStorage';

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

/** One for each stream that was on air. It is kept until the service has it, and may be sent again: the last one counts. */
export const createBroadcastReports = ({ store, sessionId, storage, isOnline, send, ...given }: Given) => {
  /** By stream. One without a reason comes from a page that has not lived to know it. */
  const ended = new Map<string, Draft>(
    storage.drafts().map((draft) => {
      const endReason = draft.report.endReason || 'app_closed';
      return [draft.report.streamId, { ...draft, report: { ...draft.report, endReason } }];
    }),
  );
  let open:
    | { streamId: string; report: ReturnType<typeof createBroadcastReport>; draftedAt: number; draft?: Draft }
    | undefined;
  let hasLoadedPreset = false;
  let isSending = false;
  let isOver = false;

  const keep = () => {
    if (!isOver) storage.keepDrafts([...ended.values(), ...(open?.draft ? [open.draft] : [])], { now: false });
  };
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
    if (isSending || ended.size === 0) return;
    isSending = true;
    try {
      if (!(await isOnline())) return;
      for (const [streamId, { report }] of ended) {
        if (isOver) return;
        // One that the service does not want must not hold up the others.
        if (await send(report, { draft: false })) ended.delete(streamId);
      }
      keep();
    } finally {
      isSending = false;
    }
  };

  const end = (reason: string) => {
    if (!open) return;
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
    /** Each second. */
    tick: () => {
      if (!open) return;
      const now = performance.now();
      open.report.sample(given.onAir(), store.getState(), now);
      if (now - open.draftedAt < DRAFT_EVERY_MS) return;
      open.draftedAt = now;
      open.draft = draftOf(open, null);
      keep();
      send(open.draft.report, { draft: true });
    },
    sendEnded,
    /** With the page, or the sign-in: what is not accepted now is sent at the next start. */
    close: (reason: string) => {
      const streamId = open?.streamId;
      end(reason);
      isOver = true;
      const last = streamId && ended.get(streamId);
      if (last) send(last.report, { draft: false });
    },
  };
};
