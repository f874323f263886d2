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
} from './liveChanges';

const delta = diffVeroDestinationIds(['gone', 'kept'], ['kept', 'new', 'new', '']);

test('the order of a selection does not matter', () => {
  expect(delta).toEqual({ added: ['new'], removed: ['gone'], unchanged: ['kept'] });
  expect(hasVeroDestinationChanges(delta)).toBe(true);
  expect(hasVeroDestinationChanges(diffVeroDestinationIds(['a', 'b'], ['b', 'a']))).toBe(false);
});

test.each([
  { veroIds: [], onAir: ['kept'], failed: [], unconfirmed: ['new'], stayed: true },
  { veroIds: ['kept'], failedIds: ['new'], onAir: ['kept'], failed: ['new'], unconfirmed: [], stayed: true },
  { veroIds: ['kept'], onAir: ['kept', 'new'], failed: [], unconfirmed: [], stayed: true },
  { veroIds: ['new', 'gone'], onAir: ['kept', 'new', 'gone'], failed: [], unconfirmed: [], stayed: false },
])('when the service lists $veroIds as receiving and $failedIds as failed', ({ veroIds, failedIds, ...expected }) => {
  const report = { veroIds, failedIds: failedIds ?? [], hasData: veroIds.length > 0 };
  const statuses = resolveVeroDestinationStatuses(delta, report);
  expect({
    onAir: nextVeroDestinationIds(delta, statuses),
    ...splitUnsettledDestinations(delta, statuses),
    stayed: unchangedDestinationsStayedVero(delta, report),
  }).toEqual(expected);
});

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
