/*
 * Stores unsent events, broadcast drafts and the last session under one key each, together with
 * the account they belong to. The `keep` functions put a list into `due`, and `write` empties that
 * map, either at once or after a delay. Reading goes through `ownList`, which gives an account
 * nothing that another one saved.
 */
import type { BroadcastReport, UsageEvent, UsageSession } from '../../../bridge/app/analytics';
import { fieldsOf, isRecord, textOf } from '../../../bridge/reading';
import { listOf } from '../composition';
import { readJson } from '../runtime';

const DEVICE_KEY = 'varnelo.analytics.deviceId';
const EVENTS_KEY = 'varnelo.analytics.events.v2';
const DRAFTS_KEY = 'varnelo.analytics.broadcastDrafts.v3';
const SESSION_KEY = 'varnelo.analytics.endedSession.v1';
const WRITE_EVERY_MS = 5000;
const MOST_DRAFTS = 20;
const KEPT_FOR_MS = 7 * 24 * 60 * 60_000;

export type Draft = { savedAt: number; report: BroadcastReport };

type Given = { storage: Storage; userId: string };

/**
 * Keeps what the service has not accepted yet for the next start. Each write goes to the disk, so it waits for a quiet
 * moment. If nothing can be stored, unsent events end with the page.
 */
export const createUsageStorage = ({ storage, userId }: Given) => {
  // Holds the latest list for each key; a newer list replaces one that still waits.
  const due = new Map<string, readonly unknown[]>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const read = (key: string) => readJson(storage, key);
  const ownList = (key: string): unknown[] => {
    const saved = fieldsOf(read(key));
    return saved.userId === userId ? [...listOf(saved.list)] : [];
  };
  // Keys that exist in storage, so that an empty list causes a removal only where there is
  // something to remove.
  const isKept = new Set([EVENTS_KEY, DRAFTS_KEY, SESSION_KEY].filter((key) => read(key) !== null));

  const write = () => {
    clearTimeout(timer);
    timer = undefined;
    for (const [key, list] of due) {
      // Taken out before the attempt, so a list that fails to be stored is not tried again until
      // it is handed over anew.
      due.delete(key);
      if (list.length === 0 && !isKept.has(key)) continue;
      try {
        if (list.length > 0) storage.setItem(key, JSON.stringify({ userId, list }));
        else storage.removeItem(key);
        isKept[list.length > 0 ? 'add' : 'delete'](key);
      } catch {
        // If the storage is full, only unsent events are lost.
      }
    }
  };
  const writeInQuiet = () => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(write, { timeout: 2000 });
    else write();
  };
  const keep =
    (key: string) =>
    (list: readonly unknown[], { now }: { now: boolean }) => {
      due.set(key, list);
      if (now) write();
      else timer ??= setTimeout(writeInQuiet, WRITE_EVERY_MS);
    };

  return {
    deviceId: (): string => {
      try {
        const known = storage.getItem(DEVICE_KEY) ?? '';
        // A stored value of another shape is replaced by a new id. If storage throws, the id is
        // not kept and the next call makes another.
        if (/^[a-z0-9-]{8,64}$/i.test(known)) return known;
        const made = crypto.randomUUID();
        storage.setItem(DEVICE_KEY, made);
        return made;
      } catch {
        return crypto.randomUUID();
      }
    },
    /** The host checks each value. */
    events: () => ownList(EVENTS_KEY).filter(isRecord) as UsageEvent[],
    keepEvents: keep(EVENTS_KEY),
    // A `savedAt` that is no number becomes NaN, fails the age comparison and drops the draft. Of
    // the rest, the last 20 in the list remain.
    drafts: (): Draft[] =>
      ownList(DRAFTS_KEY)
        .map(fieldsOf)
        .map(({ savedAt, report }) => ({ savedAt: Number(savedAt), report: fieldsOf(report) as BroadcastReport }))
        .filter(
          ({ savedAt, report }) =>
            textOf(report.streamId) && isRecord(report.usage) && Date.now() - savedAt < KEPT_FOR_MS,
        )
        .slice(-MOST_DRAFTS),
    keepDrafts: keep(DRAFTS_KEY),
    /** The previous session, as it was last saved. */
    endedSession: () => ownList(SESSION_KEY).filter(isRecord)[0] as UsageSession | undefined,
    keepEndedSession: (session: UsageSession, how: { now: boolean }) => keep(SESSION_KEY)([session], how),
    end: write,
  };
};
export type UsageStorage = ReturnType<typeof createUsageStorage>;
