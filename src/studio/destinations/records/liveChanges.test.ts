/*
 * Follows a change to a running broadcast through its stages: the difference between two
 * selections, the status of each destination after the service has answered, and the ids that
 * count as on air from then on. The later tables cover what is waiting to be applied, and how the
 * service's ids are traced back to Studio's own.
 */
import { expect, test } from 'vitest';
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import {
  diffVeroDestinationIds,
  hasVeroDestinationChanges,
  matchVeroIdsToDestinations,
  nextVeroDestinationIds,
  resolveVeroDestinationStatuses,
  splitUnsettledDestinations,
  unchangedDestinationsStayedVero,
  waitingVeroChanges,
} from './liveChanges';

/**
 * The repeated `new` and the empty id drop out, which leaves one added, one removed and one
 * unchanged id. The table of service reports below starts from this same difference.
 */
const delta = diffVeroDestinationIds(['gone', 'kept'], ['kept', 'new', 'new', '']);

test('the order of a selection does not matter', () => {
  expect(delta).toEqual({ added: ['new'], removed: ['gone'], unchanged: ['kept'] });
  expect(hasVeroDestinationChanges(delta)).toBe(true);
  expect(hasVeroDestinationChanges(diffVeroDestinationIds(['a', 'b'], ['b', 'a']))).toBe(false);
});

// In the first row nothing is known, so `new` is unconfirmed and `kept` is assumed to have stayed.
// In the third the service reports only `kept`, so `new` is starting and already counts as on air.
// In the last `gone` is still listed and so remains on air while it stops, and the missing `kept`
// makes `stayed` false.
test.each([
  { veroIds: [], onAir: ['kept'], failed: [], unconfirmed: ['new'], stayed: true },
  { veroIds: ['kept'], failedIds: ['new'], onAir: ['kept'], failed: ['new'], unconfirmed: [], stayed: true },
  { veroIds: ['kept'], onAir: ['kept', 'new'], failed: [], unconfirmed: [], stayed: true },
  { veroIds: ['new', 'gone'], onAir: ['kept', 'new', 'gone'], failed: [], unconfirmed: [], stayed: false },
])('when the service lists $veroIds as receiving and $failedIds as failed', ({ veroIds, failedIds, ...expected }) => {
  // `hasData` follows from the list here, so an empty list means that the service said nothing,
  // not that nothing is receiving.
  const report = { veroIds, failedIds: failedIds ?? [], hasData: veroIds.length > 0 };
  const statuses = resolveVeroDestinationStatuses(delta, report);
  expect({
    onAir: nextVeroDestinationIds(delta, statuses),
    ...splitUnsettledDestinations(delta, statuses),
    stayed: unchangedDestinationsStayedVero(delta, report),
  }).toEqual(expected);
});

// Where nothing usable is selected, the result is empty because the last destinations stay until
// another is chosen. A destination that is selected again while it stops is first taken out of the
// running ids, so it appears as added and not as unchanged.
test.each<[string, Record<string, Partial<DestinationRecord>>, string]>([
  ['one is deselected', { hall: {}, web: { enabled: false } }, '-web'],
  ['everything is deselected', { hall: { enabled: false }, web: { enabled: false } }, ''],
  ['only one that cannot be used yet is selected', { hall: { enabled: false }, club: { isWaiting: true } }, ''],
  ['one is slow to leave', { hall: {}, web: { enabled: false, veroStatus: 'stopping' } }, '-web'],
  ['one is selected again while it leaves', { hall: {}, web: { veroStatus: 'stopping' } }, '+web'],
])('when %s (%j), "Apply live changes" would do %j', (_when, records, expected) => {
  // The record is spread last, so a destination is selected unless its row says otherwise.
  const destinations = Object.entries(records).map(([id, record]) => ({ id, enabled: true, ...record }));
  // `club` is never part of the running broadcast. In its row only `hall` is running, and since
  // `club` still waits, nothing takes its place.
  const { added, removed } = waitingVeroChanges({
    destinations: destinations as DestinationRecord[],
    veroDestinationIds: ['hall', 'web'].filter((id) => records[id]),
  });
  expect([...added.map((id) => `+${id}`), ...removed.map((id) => `-${id}`)].join()).toBe(expected);
});

// An id is compared with the destinations' own ids first and with their accounts only if none
// fits. `ana` therefore finds both of its channels, while `uc7` stops at `first`, although
// `second` belongs to the account of that id.
test.each([
  { name: "by the platform's name for it", reported: ['UC123 ', ''], found: ['own'] },
  { name: 'by its account', reported: ['ana'], found: ['own', 'brand'] },
  { name: 'alone when the account has its id', reported: ['uc7'], found: ['first'] },
])('a destination is found $name', ({ reported, found }) => {
  const destinations = [
    { id: 'own', externalId: 'uc123', accountId: 'ana' },
    { id: 'brand', externalId: 'uc456', accountId: 'ana' },
    { id: 'first', externalId: 'uc7', accountId: 'uc7' },
    { id: 'second', externalId: 'uc8', accountId: 'uc7' },
  ] as DestinationRecord[];
  expect(matchVeroIdsToDestinations({ veroIds: reported, hasData: true }, destinations).veroIds).toEqual(found);
});
