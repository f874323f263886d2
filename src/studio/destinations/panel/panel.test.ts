import { afterEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from '../records.fixture';
import { reportRtmpOutcomes } from '../rtmpOutcomes';
import {
  destinationPictureUrl,
  destinationRemovalLock,
  destinationStateLabel,
  hubDestinationName,
  isListedDestination,
  troubledDestinationCount,
} from './rowRules';

const linkedIn = { platform: 'linkedin' };
const clock = { startedAtMs: 1000, nowMs: 31_500 };
const idle = {
  isStartingVero: false,
  reconnectingDestinationIds: [] as string[],
  receivedDestinationIds: [] as string[],
};

test.each([
  { given: {}, expected: 'Selected' },
  { given: { enabled: false }, expected: 'Ready' },
  { given: { status: 'Offline' as const }, expected: 'Offline' },
  { given: { status: 'VERO' as const }, expected: 'Vero' },
  { given: { status: 'VERO' as const, veroStatus: 'stopping' as const }, expected: 'Stopping…' },
  { given: { status: 'Offline' as const }, state: { reconnectingDestinationIds: ['d'] }, expected: 'Connecting' },
  {
    given: { status: 'Offline' as const },
    state: { reconnectingDestinationIds: ['d'], receivedDestinationIds: ['d'] },
    expected: 'Reconnecting',
  },
  { given: {}, state: { isStartingVero: true }, expected: 'Starting…' },
  { given: { ...linkedIn, veroStatus: 'starting' as const }, expected: 'Vero in 0:30' },
  { given: { ...linkedIn, status: 'VERO' as const }, expected: 'Vero' },
  { given: { ...linkedIn, veroStatus: 'failed' as const }, expected: 'Failed' },
])('$given with $state is shown as "$expected"', ({ given, state, expected }) => {
  const destination = platformDestination({ id: 'd', ...given });
  expect(destinationStateLabel({ ...idle, ...state }, destination, clock).label).toBe(expected);
});

test('a deselected destination stays in the list until it has stopped', () => {
  const deselected = platformDestination({ enabled: false, veroStatus: 'stopping' });
  expect(isListedDestination(deselected, true)).toBe(true);
  expect(isListedDestination(deselected, false)).toBe(false);
});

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

test('a destination has a name and a picture that people recognise', () => {
  expect(hubDestinationName(platformDestination({ destinationName: '123456', serviceName: 'undefined' }))).toBe(
    'YouTube - Harbour Nights',
  );
  const bare = platformDestination({
    destinationName: '',
    name: '',
    externalId: '123456',
    accountName: '',
    accountId: '',
  });
  expect(hubDestinationName(bare)).toBe('123456');
  const account = connectedAccount({ pictureURL: 'a.png', destinations: [accountEntry({ pictureURL: 'd.png' })] });
  expect(destinationPictureUrl(platformDestination({ accountId: 'other' }), [account])).toBe('d.png');
  expect(destinationPictureUrl(platformDestination({ externalId: 'x' }), [account])).toBe('a.png');
});

afterEach(() => {
  vi.useRealTimers();
});

test('each outcome of a saved server is reported once per broadcast', async () => {
  vi.useFakeTimers();
  const hall = rtmpDestination();
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    isVero: true,
    veroStreamId: 's1',
    veroDestinationIds: [hall.id],
    destinations: [hall, platformDestination({ status: 'VERO' })],
  });
  const told: string[] = [];
  const report = async ({ ok, message = '' }: { ok: boolean; message?: string }) => {
    told.push(ok ? 'ok' : message);
    return { ok: true as const };
  };
  const stop = reportRtmpOutcomes({ store, report });
  patch(store, { destinations: [{ ...hall, status: 'VERO' }] });
  patch(store, { destinations: [{ ...hall, status: 'VERO', name: 'Hall' }] });
  expect(told).toEqual(['ok']);

  patch(store, { destinations: [{ ...hall, status: 'Offline' }] });
  await vi.advanceTimersByTimeAsync(9000);
  expect(told).toEqual(['ok']);
  await vi.advanceTimersByTimeAsync(2000);
  expect(told.slice(1)).toEqual(['The server kept refusing the connection - check the stream key.']);

  patch(store, { destinations: [{ ...hall, status: 'VERO' }], veroStreamId: 's2' });
  expect(told.slice(2)).toEqual(['ok']);
  stop();
});

test('the tab still counts a destination that is no longer tried, until the operator removes it', () => {
  const lost = rtmpDestination({ id: 'd', status: 'Offline' });
  const state = { destinations: [lost], veroDestinationIds: ['d'], reconnectingDestinationIds: [] };
  expect(troubledDestinationCount(state)).toBe(1);
  expect(troubledDestinationCount({ ...state, destinations: [{ ...lost, enabled: false }] })).toBe(0);
});
