/*
 * Takes reports about sessions, broadcasts and single events from signed-in Studios and keeps them
 * in one data file. Each report is checked against a list of known fields before the account's id
 * is added and the file is updated. Sessions and broadcasts hold one record per account and id,
 * while events are appended. All three lists are cut to a fixed length from the front, so the
 * oldest entries go first.
 */
import type { DataFile } from '../data/dataFile';
import { asFields, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import type { UserServices } from './services';

type Told = Fields & { accountId: string };
/** The reports of all accounts. */
export type Usage = { sessions: Told[]; events: Told[]; broadcasts: Told[] };

/** Limited, because the whole file is written with each batch, in the process that also forwards picture and sound. */
const MOST = { events: 2000, sessions: 500, broadcasts: 500 };

/**
 * One name outside this set makes checkEvent refuse the whole batch, so a new event has to be
 * added here before a Studio sends it.
 */
const EVENTS = new Set([
  'source.added',
  'source.removed',
  'source.toggled',
  'filter.added',
  'program.take',
  'program.autoMode',
  'mode.switched',
  'scene.switched',
  'system.switched',
  'destination.added',
  'destination.removed',
  'destination.toggled',
  'destination.veroChanged',
  'vero.requested',
  'vero.stopRequested',
  'vero.restarted',
  'vero.confirmed',
  'vero.failed',
  'vero.stopped',
  'vero.canceled',
  'vero.reconnecting',
  'recording.started',
  'recording.stopped',
  'replay.started',
  'replay.saved',
  'snapshot.captured',
  'guest.invited',
  'guest.admission',
  'guest.removed',
  'guest.productionEnded',
  'guest.joinStarted',
  'guest.joined',
  'guest.left',
  'webinar.invited',
  'webinar.configured',
  'webinar.closed',
  'webinar.opened',
  'webinar.participantChanged',
  'webinar.handsLowered',
  'audio.muteToggled',
  'drawing.stroke',
  'drawing.cleared',
  'canvas.undo',
  'canvas.redo',
  'comment.sent',
  'backstage.messageSent',
  'hotkey.run',
  'preset.loaded',
  'settings.opened',
  'broadcastHub.opened',
  'joinProduction.opened',
  'programMonitor.opened',
  'deviceSetup.opened',
]);

const SESSION = [
  'sessionId',
  'deviceId',
  'phase',
  'startedAt',
  'lastSeenAt',
  'endedAt',
  'durationSeconds',
  'activeSeconds',
  'wentVero',
  'streamIds',
  'joinedAsGuest',
  'contributionIds',
  'screens',
  'actions',
];
const EVENT = ['at', 'name', 'sessionId', 'streamId', 'contributionId', 'props'];
const REPORT = ['streamId', 'sessionId', 'studioSystem', 'broadcastSource', 'inputType', 'endReason', 'usage'];
/**
 * Allowed in addition to the fields of a session or a broadcast. Events do not take them.
 */
const STAMP = ['surface', 'appVersion', 'os'];

const holdsAddress = (value: unknown): boolean => {
  if (typeof value === 'string') return value.includes('://');
  return typeof value === 'object' && value !== null && Object.values(value).some(holdsAddress);
};

/** Refuses every field that is not expected. */
const check = (given: Fields, known: readonly string[], id: string): Fields => {
  // Compares the names at the top level only. What lies inside a field such as props or usage is
  // searched for addresses and otherwise stored as it came.
  const unknown = Object.keys(given).find((name) => !known.includes(name));
  if (unknown) throw new Refusal(400, `"${unknown}" is not known here.`);
  if (!asText(given[id])) throw new Refusal(400, `"${id}" is missing.`);
  if (holdsAddress(given)) throw new Refusal(400, 'Addresses are not wanted here.');
  return given;
};

const checkEvent = (given: unknown): Fields => {
  const event = check(asFields(given), EVENT, 'sessionId');
  if (!EVENTS.has(asText(event.name))) throw new Refusal(400, `There is no event "${asText(event.name)}".`);
  return event;
};

export const openUsage = (dataFile: UserServices['dataFile']): DataFile<Usage> =>
  dataFile<Usage>('usage', { sessions: [], events: [], broadcasts: [] });

/** Stores the reports that Studios send about their use. */
export const usageRoutes = ({ signIns, dataFile }: UserServices): Routes => {
  const usage = openUsage(dataFile);

  /** The newest report on a session or a stream replaces the one before. */
  const replace = (list: 'sessions' | 'broadcasts', id: string, known: readonly string[]) => (call: Call) => {
    const accountId = signIns.signedIn(call).account.id;
    // accountId comes last, so it is the one from the sign-in whatever the body holds.
    const told = { ...check(asFields(call.body), [...known, ...STAMP], id), accountId } as Told;
    // Both must match, so two accounts that use the same id do not replace each other's records.
    const isOther = (one: Told) => one.accountId !== accountId || one[id] !== told[id];
    // A renewed record moves to the end of the list. What is dropped at the limit is therefore the
    // record that has gone longest without a report.
    usage.update((content) => ({ ...content, [list]: [...content[list].filter(isOther), told].slice(-MOST[list]) }));
  };

  return {
    'POST analytics/sessions': replace('sessions', 'sessionId', SESSION),
    'POST analytics/broadcasts': replace('broadcasts', 'streamId', REPORT),
    'POST analytics/events': (call) => {
      const accountId = signIns.signedIn(call).account.id;
      const { events: given } = asFields(call.body);
      if (!Array.isArray(given)) throw new Refusal(400, 'There are no events.');
      // The whole batch is checked before anything is written, so one bad event keeps out the good
      // ones too.
      const told = given.map((event) => ({ ...checkEvent(event), accountId }));
      // With 1990 events stored, a batch of 30 drops the 20 oldest.
      usage.update((content) => ({ ...content, events: [...content.events, ...told].slice(-MOST.events) }));
    },
  };
};
