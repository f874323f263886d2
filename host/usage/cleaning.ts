/*
 * Turns untyped reports about sessions, events and broadcasts into new objects, copying field by
 * field what passes a pattern or a limit. A record without a valid identity is rejected as a
 * whole, while a bad value elsewhere is dropped or replaced by a neutral one. The free-form usage
 * tree is walked by two functions that call each other down to a fixed depth. Closing a session
 * works on one that has already been cleaned.
 */
import type { BroadcastReport, UsageEvent, UsageSession, UsageTree, UsageValue } from '../../bridge/app/analytics';
import { type Fields, fieldsOf, isRecord, textOf } from '../../bridge/reading';

/**
 * Cleans the usage data before it leaves this computer. It is rebuilt from codes, counts and times, so that nothing
 * else can be sent with it.
 */

const SESSION_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
const DEVICE_ID = /^[a-z0-9-]{8,64}$/i;
const EVENT_NAME = /^[a-z][a-zA-Z0-9]{0,30}\.[a-z][a-zA-Z0-9]{0,40}$/;
const ID = /^[\w.:-]{1,80}$/;
const KEY = /^[a-zA-Z][\w.:-]{0,39}$/;
const PROPERTY = /^[a-zA-Z]\w{0,39}$/;
const CODE = /^[\w-]{1,30}$/;
const ADDRESS = /^\s*[a-z][a-z0-9+.-]*:\/\//i;

const MOST_EVENTS = 100;
const MOST_PROPERTIES = 20;
const MOST_IDS = 200;
const MOST_KEYS = 60;
const MOST_CODES = 20;
/**
 * The usage object itself is level 1. An object inside level 4 is dropped, while simple values
 * there are kept.
 */
const DEEPEST = 4;
const A_YEAR_IN_SECONDS = 31_536_000;

const isLike = (value: unknown, pattern: RegExp): value is string => typeof value === 'string' && pattern.test(value);

/**
 * Rounds and then limits to the range from 0 to `most`: -4 gives 0, and 20,000 with a limit of
 * 10,000 gives 10,000. Infinity gives 0, not the limit.
 */
const countOf = (value: unknown, most: number): number => {
  const count = Math.round(Number(value));
  return Number.isFinite(count) ? Math.min(most, Math.max(0, count)) : 0;
};

const timeOf = (value: unknown): string | null => {
  const at = Date.parse(textOf(value));
  // The check must come first, because `toISOString` throws on an invalid date.
  return Number.isNaN(at) ? null : new Date(at).toISOString();
};

/**
 * Filters before cutting, so rejected ids take no places from valid ones.
 */
const idsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((id) => isLike(id, ID)).slice(0, MOST_IDS) : [];

export const cleanSession = (given: unknown): UsageSession | undefined => {
  const session = fieldsOf(given);
  if (!isLike(session.sessionId, SESSION_ID)) return undefined;
  const { phase } = session;
  // Cut before the names are checked, so here a rejected name does use up one of the places.
  const screens = Object.entries(fieldsOf(session.screens)).slice(0, MOST_KEYS);
  return {
    sessionId: session.sessionId,
    deviceId: isLike(session.deviceId, DEVICE_ID) ? session.deviceId : '',
    phase: phase === 'start' || phase === 'close' ? phase : 'heartbeat',
    startedAt: timeOf(session.startedAt),
    lastSeenAt: timeOf(session.lastSeenAt),
    endedAt: timeOf(session.endedAt),
    durationSeconds: countOf(session.durationSeconds, A_YEAR_IN_SECONDS),
    activeSeconds: countOf(session.activeSeconds, A_YEAR_IN_SECONDS),
    wentVero: countOf(session.wentVero, 10_000),
    streamIds: idsOf(session.streamIds),
    joinedAsGuest: countOf(session.joinedAsGuest, 10_000),
    contributionIds: idsOf(session.contributionIds),
    screens: Object.fromEntries(
      screens.filter(([name]) => KEY.test(name)).map(([name, count]) => [name, countOf(count, 1_000_000)]),
    ),
    actions: countOf(session.actions, 10_000_000),
  };
};

/**
 * `undefined` means that the property is dropped, whereas `null` is a value and is kept. Arrays,
 * objects, NaN and strings that begin like an address are dropped.
 */
const propertyOf = (value: unknown): UsageValue | undefined => {
  if (value === null || typeof value === 'boolean' || Number.isFinite(value)) return value as UsageValue;
  return typeof value === 'string' && !ADDRESS.test(value) ? value.slice(0, 80) : undefined;
};

const propertiesOf = (given: unknown): Record<string, UsageValue> => {
  const kept: [string, UsageValue][] = [];
  for (const [name, value] of Object.entries(fieldsOf(given))) {
    const clean = PROPERTY.test(name) ? propertyOf(value) : undefined;
    // The limit counts kept properties, so dropped ones take no place.
    if (clean !== undefined && kept.length < MOST_PROPERTIES) kept.push([name, clean]);
  }
  return Object.fromEntries(kept);
};

/**
 * Returns a list of one event or none, which lets `flatMap` leave out the rejected ones. Spreading
 * `false` adds nothing, so absent ids and empty properties leave no key behind.
 */
const cleanEvent = (given: unknown): UsageEvent[] => {
  const { name, sessionId, streamId, contributionId, ...event }: Fields = fieldsOf(given);
  const at = timeOf(event.at);
  if (!at || !isLike(name, EVENT_NAME) || !isLike(sessionId, SESSION_ID)) return [];
  const props = propertiesOf(event.props);
  return [
    {
      at,
      name,
      sessionId,
      ...(isLike(streamId, ID) && { streamId }),
      ...(isLike(contributionId, ID) && { contributionId }),
      ...(Object.keys(props).length > 0 && { props }),
    },
  ];
};

/**
 * Cuts first, which also limits the work: of 150 events, the last 50 are not looked at.
 */
export const cleanEvents = (given: unknown): UsageEvent[] =>
  Array.isArray(given) ? given.slice(0, MOST_EVENTS).flatMap(cleanEvent) : [];

const cleanBranch = (given: Fields, depth: number): UsageTree =>
  Object.fromEntries(
    Object.entries(given)
      .slice(0, MOST_KEYS)
      .flatMap(([name, value]) => {
        const clean = KEY.test(name) ? cleanUsage(value, depth) : undefined;
        return clean === undefined ? [] : [[name, clean]];
      }),
  );

/**
 * Numbers are limited but not rounded: -5 becomes 0 and 1e20 becomes 1e13. Lists keep just the
 * strings that look like codes, so a list within a list disappears.
 */
const cleanUsage = (value: unknown, depth: number): UsageTree[string] | undefined => {
  if (value === null || typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? Math.min(1e13, Math.max(0, value)) : undefined;
  if (typeof value === 'string') return ADDRESS.test(value) ? undefined : value.slice(0, 60);
  if (Array.isArray(value)) return value.filter((code) => isLike(code, CODE)).slice(0, MOST_CODES);
  return isRecord(value) && depth < DEEPEST ? cleanBranch(value, depth + 1) : undefined;
};

/**
 * Needs a stream id and a usage object. Other fields fall back to a default or `null`, so an odd
 * value there does not lose the report.
 */
export const cleanBroadcast = (given: unknown): BroadcastReport | undefined => {
  const { streamId, sessionId, usage, inputType, ...report } = fieldsOf(given);
  if (!isLike(streamId, ID) || !isRecord(usage)) return undefined;
  const isInput = inputType === 'camera' || inputType === 'screen' || inputType === 'rtmp';
  return {
    streamId,
    sessionId: isLike(sessionId, SESSION_ID) ? sessionId : null,
    studioSystem: report.studioSystem === 'varbinar' ? 'varbinar' : 'varnelo',
    broadcastSource: report.broadcastSource === 'external' ? 'external' : 'camera',
    inputType: isInput ? inputType : null,
    endReason:
      textOf(report.endReason)
        .replace(/[^\w-]/g, '')
        .slice(0, 60) || null,
    usage: cleanBranch(usage, 1),
  };
};

/** Closes a session whose page can no longer do so. */
export const closeSessionAt = (session: UsageSession, now: number): UsageSession => {
  const at = new Date(now).toISOString();
  // Without a start time the difference is 0, and the duration already reported stands. A session
  // with 60 seconds reported that began 90 seconds ago gets 90. The larger value wins, so a clock
  // that was set back cannot shorten it.
  const seconds = Math.round((now - Date.parse(session.startedAt ?? at)) / 1000);
  return {
    ...session,
    phase: 'close',
    lastSeenAt: at,
    endedAt: session.endedAt ?? at,
    durationSeconds: Math.max(session.durationSeconds, seconds),
  };
};
