/*
 * Keeps the running totals of one Studio run in a closure and turns them into a session record on
 * demand. The tick measures active time and decides when a heartbeat is due, while the note
 * functions add ids, screens and actions in between. Each record holds the totals since the start,
 * not the difference from the record before.
 */
import type { UsageSession } from '../../../bridge/app/analytics';
import type { UsageHappening } from './events';

const HEARTBEAT_EVERY_MS = 15 * 60_000;
/** A longer gap between two ticks means that the computer was asleep. */
const ASLEEP_MS = 60_000;
/**
 * A late tick adds no more than this: a gap of 20 seconds between two active ticks counts as 5.
 */
const LONGEST_TICK_MS = 5000;
const MOST_IDS = 200;
const MOST_SCREENS = 60;

/**
 * Builds a new array instead of pushing, so a record handed out earlier keeps the list it was
 * given.
 */
const withId = (ids: string[], id: string): string[] =>
  id && !ids.includes(id) && ids.length < MOST_IDS ? [...ids, id.slice(0, 80)] : ids;

/** The screen that an event has opened, as "settings:audio". */
export const screenOf = ({ name, props }: UsageHappening): string | undefined => {
  if (!name.endsWith('.opened')) return undefined;
  const { section, platform } = props as { section?: string; platform?: string | null };
  // "deviceSetup.opened" has neither detail and gives "deviceSetup", since `filter` drops the
  // empty part before the join.
  const screen = [name.split('.')[0], section ?? platform].filter(Boolean).join(':');
  return screen.replace(/[^\w.:-]/g, '').slice(0, 40);
};

type Given = { sessionId: string; deviceId: string };

/** One run of the Studio for one account. */
export const createClientSession = ({ sessionId, deviceId }: Given) => {
  const startedAt = new Date().toISOString();
  const started = performance.now();
  let checked = started;
  let toldAt = started;
  let activeMs = 0;
  let wallClock = Date.now();
  let wasActive = false;
  let streamIds: string[] = [];
  let contributionIds: string[] = [];
  const screens = new Map<string, number>();
  let actions = 0;

  const record = (phase: UsageSession['phase']): UsageSession => {
    const at = new Date().toISOString();
    return {
      sessionId,
      deviceId,
      phase,
      startedAt,
      lastSeenAt: at,
      endedAt: phase === 'close' ? at : null,
      durationSeconds: Math.round((performance.now() - started) / 1000),
      activeSeconds: Math.round(activeMs / 1000),
      wentVero: streamIds.length,
      streamIds,
      joinedAsGuest: contributionIds.length,
      contributionIds,
      screens: Object.fromEntries(screens),
      actions,
    };
  };

  return {
    record,
    /** Call this once a second. Returns a heartbeat when one is due. */
    tick: (isActive: boolean): UsageSession | undefined => {
      const at = performance.now();
      const wallAt = Date.now();
      // Time counts only if the tick before was active too, which leaves out the interval in which
      // the focus came back.
      if (isActive && wasActive) activeMs += Math.min(LONGEST_TICK_MS, at - checked);
      // Some systems stop `performance.now()` while they sleep.
      const wasAsleep = wallAt - wallClock >= ASLEEP_MS;
      checked = at;
      wallClock = wallAt;
      wasActive = isActive;
      if (!wasAsleep && at - toldAt < HEARTBEAT_EVERY_MS) return undefined;
      toldAt = at;
      return record('heartbeat');
    },
    noteStream: (id: string) => {
      streamIds = withId(streamIds, id);
    },
    noteContribution: (id: string) => {
      contributionIds = withId(contributionIds, id);
    },
    note: (happening: UsageHappening) => {
      actions += 1;
      const screen = screenOf(happening);
      // With 60 screens known, those go on counting and only new ones are refused.
      if (screen && (screens.has(screen) || screens.size < MOST_SCREENS))
        screens.set(screen, (screens.get(screen) ?? 0) + 1);
    },
  };
};
