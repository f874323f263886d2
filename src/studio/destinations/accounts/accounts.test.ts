import { expect, test } from 'vitest';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from '../records.fixture';
import { mergeServerSelectedDestinations } from './reconciliation';
import { applySavedSelection, readSavedDestinations, writeSavedDestinations } from './savedDestinations';
import { type ServerFlags, serverFlagsOf, withNewFlags } from './serverFlags';

test('a selection on another device is applied here, once', () => {
  const page = accountEntry({ destinationId: 'p1', destinationName: 'Pier 9', isSelected: true });
  const facebook = connectedAccount({ platform: 'facebook', accountId: 'f1', destinations: [page] });
  const merged = mergeServerSelectedDestinations([], [facebook]);
  expect(merged).toMatchObject([
    { id: 'server-selected:facebook:f1:p1', name: 'Facebook - Pier 9', externalId: 'p1', enabled: true },
  ]);
  expect(mergeServerSelectedDestinations(merged, [facebook])).toBe(merged);

  const deselected = { ...facebook, destinations: [{ ...page, isSelected: false }] };
  expect(mergeServerSelectedDestinations(merged, [deselected])).toMatchObject([{ enabled: false, status: 'Ready' }]);
  const silent = { ...facebook, destinations: [accountEntry({ destinationId: 'p1' })] };
  expect(mergeServerSelectedDestinations(merged, [silent])).toBe(merged);
});

test('a selection of another device does not take a destination off air', () => {
  const live = platformDestination({ enabled: false, status: 'VERO' });
  const account = connectedAccount({ destinations: [accountEntry({ isSelected: true })] });
  expect(mergeServerSelectedDestinations([live], [account])).toMatchObject([{ enabled: true, status: 'VERO' }]);
});

test('the servers without their keys, and the selection, are kept between launches', () => {
  const text = writeSavedDestinations([
    rtmpDestination({ status: 'VERO', veroStatus: 'vero' }),
    platformDestination(),
    platformDestination({ id: 'b', externalId: 'UC2', enabled: false }),
    rtmpDestination({ id: 'tiktok', platform: 'tiktok', streamKey: 'other-key' }),
  ]);
  expect(text).not.toMatch(/streamKey|hall-key|other-key/);
  const saved = readSavedDestinations(text);
  expect([saved.selectedStableDestinationIds, saved.selectedServerIds]).toEqual([
    ['youtube:UC1'],
    ['rtmp-rtmp-1', 'tiktok'],
  ]);
  expect(saved.destinations.map(({ platform, enabled, status }) => [platform, enabled, status])).toEqual([
    ['rtmp', false, 'Ready'],
    ['tiktok', false, 'Ready'],
  ]);
  expect(saved.destinations[0]).not.toHaveProperty('veroStatus');
});

test.each([
  null,
  '',
  'nonsense',
  '7',
  '{"rtmpEndpoints":{},"selectedStableDestinationIds":"x"}',
  '{"rtmpEndpoints":[null,3,{}]}',
])('%j in the storage is read as nothing saved', (text) => {
  expect(readSavedDestinations(text)).toEqual({
    destinations: [],
    selectedStableDestinationIds: [],
    selectedServerIds: [],
    serverFlags: {},
  });
});

test('the selection is restored if it is still offered and was not removed elsewhere', () => {
  const accounts = [
    connectedAccount(),
    connectedAccount({ platform: 'kick', accountId: 'k1', destinations: [] }),
    connectedAccount({
      platform: 'facebook',
      accountId: 'f1',
      destinations: [accountEntry({ destinationId: 'p1', isSelected: false })],
    }),
  ];
  const saved = ['kick:k1', 'youtube:UC1', 'facebook:p1', 'twitch:gone'];
  const known = platformDestination({ enabled: false, status: 'Offline' });
  expect(applySavedSelection([known], accounts, saved)).toMatchObject([
    { id: known.id, enabled: true, status: 'Ready' },
    { id: 'kick-k1-restored', name: 'Kick - Harbour Radio', externalId: 'k1', enabled: true },
  ]);
});

test('a page that two accounts offer is selected by a new flag only', () => {
  const offeredBy = (accountId: string, isSelected?: boolean) =>
    connectedAccount({
      platform: 'facebook',
      accountId,
      destinations: [accountEntry({ destinationId: 'p1', ...(isSelected !== undefined && { isSelected }) })],
    });
  const accounts = [offeredBy('f1', true), offeredBy('f2')];
  const flags = (known: ServerFlags) =>
    withNewFlags(accounts, known).map(({ destinations }) => destinations[0]?.isSelected);
  expect(flags({})).toEqual([true, undefined]);
  expect(flags(serverFlagsOf(accounts))).toEqual([undefined, undefined]);
});
