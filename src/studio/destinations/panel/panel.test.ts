/*
 * Checks the rules behind the panel's rows as plain functions, without rendering anything: labels,
 * listing, removal locks and their texts, names and pictures. One longer test drives
 * reportRtmpOutcomes through a real store with fake timers, where the order of the patches is the
 * scenario. Tables start from a quiet default and change just the fields that matter to a case.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from '../records.fixture';
import { reportRtmpOutcomes } from '../rtmpOutcomes';
import {
  destinationPictureUrl,
  destinationRemovalBlockedText,
  destinationRemovalLock,
  destinationStateLabel,
  hubDestinationName,
  isListedDestination,
  troubledDestinationCount,
} from './rowRules';

const linkedIn = { platform: 'linkedin' };
/**
 * 30.5 seconds have passed since the start, which leaves 29.5 of the 60, shown as "0:30" after
 * rounding up.
 */
const clock = { startedAtMs: 1000, nowMs: 31_500 };
/**
 * The cases spread their own state over this, so a case without state describes a studio in which
 * nothing is starting or reconnecting.
 */
const idle = {
  isStartingVero: false,
  reconnectingDestinationIds: [] as string[],
  keptDestinationIds: [] as string[],
};

// Several cases fix the precedence as well as the text. 'stopping' beats the status 'VERO', a
// reconnecting id beats 'Offline', and the LinkedIn countdown beats 'starting'. The last two show
// that being on air or having failed ends the countdown, although the clock still has time left.
test.each([
  { given: {}, expected: 'Selected' },
  { given: { enabled: false }, expected: 'Ready' },
  { given: { status: 'Offline' as const }, expected: 'Offline' },
  { given: { status: 'VERO' as const }, expected: 'Vero' },
  { given: { status: 'VERO' as const, veroStatus: 'stopping' as const }, expected: 'Stopping…' },
  { given: { status: 'Offline' as const }, state: { reconnectingDestinationIds: ['d'] }, expected: 'Connecting' },
  {
    given: { status: 'Offline' as const },
    state: { reconnectingDestinationIds: ['d'], keptDestinationIds: ['d'] },
    expected: 'Reconnecting',
  },
  { given: {}, state: { isStartingVero: true }, expected: 'Starting…' },
  { given: { ...linkedIn, veroStatus: 'starting' as const }, expected: 'Vero in 0:30' },
  { given: { ...linkedIn, status: 'VERO' as const }, expected: 'Vero' },
  { given: { ...linkedIn, veroStatus: 'failed' as const }, expected: 'Failed' },
])('$given with $state is shown as "$expected"', ({ given, state, expected }) => {
  // The id is fixed because the reconnecting and kept lists in the table refer to 'd'.
  const destination = platformDestination({ id: 'd', ...given });
  expect(destinationStateLabel({ ...idle, ...state }, destination, clock).label).toBe(expected);
});

// The second and third cases differ just in the list of ids on air: the same offline record stays
// while its id is there and goes once it has been taken out.
test.each([
  ['is leaving', { veroStatus: 'stopping' as const }, [], true],
  ['is lost', { id: 'd', status: 'Offline' as const }, ['d'], true],
  ['was taken out', { id: 'd', status: 'Offline' as const }, [], false],
])('a deselected destination that %s is listed on air or not', (_what, fields, veroDestinationIds, isListed) => {
  const deselected = platformDestination({ enabled: false, ...fields });
  expect(isListedDestination(deselected, veroDestinationIds)).toBe(isListed);
  // Once the broadcast is over, a deselected destination is not listed, whatever its last status
  // or the remaining ids say.
  expect(isListedDestination(deselected, veroDestinationIds, false)).toBe(false);
});

// The defaults below describe a running broadcast. Starting locks a selected destination but not a
// deselected one, and an offline destination stays free to be removed.
test.each([
  { given: {}, running: { broadcastRunning: false }, expected: undefined },
  { given: {}, running: { studioStarting: true }, expected: 'starting' },
  { given: { enabled: false }, running: { studioStarting: true }, expected: undefined },
  { given: { veroStatus: 'stopping' as const }, running: {}, expected: 'stopping' },
  { given: { status: 'Offline' as const }, running: {}, expected: undefined },
  { given: { status: 'VERO' as const }, running: {}, expected: 'vero' },
])('$given while $running is locked as $expected', ({ given, running, expected }) => {
  const all = { broadcastRunning: true, studioStarting: false, ...running };
  expect(destinationRemovalLock(platformDestination(given), all)).toBe(expected);
});

// The same stopping record needs four different answers: wait, apply the changes, choose another
// destination, or deselect it first. Which one applies depends on whether an update is running,
// whether the last ones are kept, and whether it is selected.
test.each([
  { what: 'is leaving', given: {}, state: { isUpdating: true }, says: 'while it is stopping' },
  { what: 'is slow to leave', given: {}, state: {}, says: 'press Apply live changes' },
  { what: 'was the last one', given: {}, state: { isKept: true }, says: 'END VERO ends it' },
  { what: 'is selected again', given: { enabled: true }, state: {}, says: 'deselect it' },
])('a deselected destination that $what says what to do', ({ given, state, says }) => {
  const destination = platformDestination({ enabled: false, veroStatus: 'stopping', ...given });
  const text = destinationRemovalBlockedText(destination, 'stopping', { isKept: false, isUpdating: false, ...state });
  expect(text).toContain(says);
});

// enabled is false here, yet the text must be empty. That holds because isSelected counts a
// waiting destination as selected; otherwise the rule for kept destinations would block the
// removal.
test('a destination that waits for its stream key can be removed while the last ones stay on air', () => {
  const waiting = rtmpDestination({ enabled: false, isWaiting: true });
  expect(destinationRemovalBlockedText(waiting, undefined, { isKept: true, isUpdating: false })).toBe('');
});

test('a destination has a name and a picture that people recognise', () => {
  // "123456" looks like an id and the word "undefined" is thrown away, so the search goes on to a
  // later, readable field.
  expect(hubDestinationName(platformDestination({ destinationName: '123456', serviceName: 'undefined' }))).toBe(
    'YouTube - Harbour Nights',
  );
  // With the names blank, the external id is all that remains, and it is still better than the
  // general "Connected destination".
  const bare = platformDestination({
    destinationName: '',
    name: '',
    externalId: '123456',
    accountName: '',
    accountId: '',
  });
  expect(hubDestinationName(bare)).toBe('123456');
  // The account and its entry have different pictures, so the result tells which of them was used.
  const account = connectedAccount({ pictureURL: 'a.png', destinations: [accountEntry({ pictureURL: 'd.png' })] });
  // The account id does not match, so the account is found through its entry, whose picture comes
  // first.
  expect(destinationPictureUrl(platformDestination({ accountId: 'other' }), [account])).toBe('d.png');
  // Here the account matches but has no entry with this external id, so the account's own picture
  // is used.
  expect(destinationPictureUrl(platformDestination({ externalId: 'x' }), [account])).toBe('a.png');
});

// Runs even if the test with fake timers fails halfway, so that later tests get the real clock
// back.
afterEach(() => {
  vi.useRealTimers();
});

test('each outcome of a saved server is reported once per broadcast', async () => {
  vi.useFakeTimers();
  const hall = rtmpDestination();
  // The RTMP destination is on air by id but has no success to report yet. The platform
  // destination is on air as well and must not lead to a report.
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    isVero: true,
    veroStreamId: 's1',
    veroDestinationIds: [hall.id],
    destinations: [hall, platformDestination({ status: 'VERO' })],
  });
  const told: string[] = [];
  // Keeps a plain list of what was told, with 'ok' for a success and the message for a failure, so
  // order and repeats can be checked.
  const report = async ({ ok, message = '' }: { ok: boolean; message?: string }) => {
    told.push(ok ? 'ok' : message);
    return { ok: true as const };
  };
  const stop = reportRtmpOutcomes({ store, report });
  patch(store, { destinations: [{ ...hall, status: 'VERO' }] });
  // A server that refuses the key may take the stream for a moment first.
  expect(told).toEqual([]);
  // The success is told once the id is also among the kept ones. The next patch changes the name
  // while the destination stays on air, and must not tell it again.
  patch(store, { keptDestinationIds: [hall.id] });
  patch(store, { destinations: [{ ...hall, status: 'VERO', name: 'Hall' }] });
  expect(told).toEqual(['ok']);

  // Going offline is not reported at once. Nothing new is told after 9 seconds, and the failure
  // has been told by 11, so a short interruption passes unreported.
  patch(store, { destinations: [{ ...hall, status: 'Offline' }] });
  await vi.advanceTimersByTimeAsync(9000);
  expect(told).toEqual(['ok']);
  await vi.advanceTimersByTimeAsync(2000);
  expect(told.slice(1)).toEqual(['The server kept refusing the connection - check the stream key.']);

  // A new stream id begins a new broadcast, so a success that was already told for 's1' is told
  // again for 's2'.
  patch(store, { destinations: [{ ...hall, status: 'VERO' }], veroStreamId: 's2' });
  expect(told.slice(2)).toEqual(['ok']);
  stop();
});

// Follows one offline destination through four states: selected, deselected but still on air by
// id, taken out, and left over after the show. The first two count and the last two do not.
test('the tab counts a lost destination until it is taken out, even if it is deselected for the next show', () => {
  const lost = rtmpDestination({ id: 'd', status: 'Offline' });
  const state = { ...createDefaultStudioState(null), isVero: true, destinations: [lost], veroDestinationIds: ['d'] };
  expect(troubledDestinationCount(state)).toBe(1);
  const deselected = { ...state, destinations: [{ ...lost, enabled: false }] };
  expect(troubledDestinationCount(deselected)).toBe(1);
  expect(troubledDestinationCount({ ...deselected, veroDestinationIds: [] })).toBe(0);
  expect(troubledDestinationCount({ ...deselected, isVero: false })).toBe(0);
});
