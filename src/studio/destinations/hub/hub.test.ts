/*
 * Checks the rules that decide what the hub's dialog says: readable names, the warning before a
 * key is replaced, the platform tiles, and the listing and grouping of destinations. The tests
 * call plain functions with records built by fixtures, so no component is rendered. Each fixture
 * call overrides only the fields that matter to the case.
 */
import { expect, test } from 'vitest';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from '../records.fixture';
import { replacesWorkingKey } from '../savedRtmp';
import { groupDestinationsByType, listAccountDestinations } from './destinationEntries';
import { hubPlatformTiles } from './platformTiles';
import { accountDisplayName, accountHandle } from './readableNames';

/**
 * Starts from an empty studio, so a test names only what it adds. The second argument says whether
 * accounts can be connected.
 */
const tiles = (given: Partial<Parameters<typeof hubPlatformTiles>[0]>, canConnect = false) =>
  hubPlatformTiles({ platformAccounts: [], platformConnections: {}, destinations: [], ...given }, canConnect);

test('an id is never shown as a name', () => {
  // Each field that could supply a name holds digits or a hex-like id, so the general "YouTube
  // account" is all that remains.
  const account = connectedAccount({
    displayName: '1234567890',
    accountName: 'a1b2c3d4e5f6a7b8c9',
    username: '12345',
    email: '',
    destinations: [],
  });
  expect(accountDisplayName(account, 'YouTube')).toBe('YouTube account');
  expect(accountHandle(account)).toBe('');
  expect(accountHandle(connectedAccount({ username: '@harbour' }))).toBe('@harbour');
  // Neither a username with a space nor an email address counts as a handle.
  expect(accountHandle(connectedAccount({ username: 'a b', accountName: 'x@y.example' }))).toBe('');
});

// Only the first row warns: its key does not end in 1234 and the saved one has been used. The
// others fail one condition each: the same ending, a blank key, or a saved key that was never
// used.
test.each([
  { typed: 'another-key-9876', lastUsedAt: '2026-05-01', isTold: true },
  { typed: 'the-same-1234', lastUsedAt: '2026-05-01', isTold: false },
  { typed: ' ', lastUsedAt: '2026-05-01', isTold: false },
  { typed: 'a-corrected-key', lastUsedAt: '', isTold: false },
])('before "$typed" replaces a saved key, the form says so: $isTold', ({ typed, lastUsedAt, isTold }) => {
  expect(replacesWorkingKey({ keyHint: '••••1234', lastUsedAt }, typed)).toBe(isTold);
});

test('a tile shows its account and its state', () => {
  const second = connectedAccount({ accountId: 'y2', displayName: 'Extra' });
  // Array lengths must match here too, so this also proves that platforms without an account get
  // no tile when connecting is not possible. The "+1" stands for the second account.
  expect(tiles({ platformAccounts: [connectedAccount(), second] })).toMatchObject([
    { key: 'youtube', line: 'Harbour Radio +1 · Start broadcasting to YouTube', verb: 'Manage' },
    { key: 'rtmp', line: 'Add Custom RTMP', verb: 'Add' },
  ]);
  expect(tiles({ destinations: [rtmpDestination(), rtmpDestination({ id: '2' })] })).toMatchObject([
    { line: 'Town hall · Selected', selectedCount: 2, verb: 'Manage' },
  ]);
  // The status "VERO" takes precedence over "Selected" in the line.
  expect(tiles({ destinations: [rtmpDestination({ status: 'VERO' })] })).toMatchObject([
    { line: 'Town hall · Broadcasting to Custom RTMP' },
  ]);
  // When connecting is possible, eight platforms get a tile even without an account; custom RTMP
  // comes last and is added, not connected.
  expect(tiles({}, true).map(({ verb }) => verb)).toEqual([...Array(8).fill('Connect'), 'Add']);
});

test('the list shows what an account offers, and what is selected', () => {
  // The second entry has a number for a name and no user names, so its name must come from a later
  // field. It shares its name with the first, yet only the first is selected, which shows that the
  // name alone does not make a match.
  const account = connectedAccount({
    destinations: [
      accountEntry(),
      accountEntry({ destinationId: 'UC2', destinationName: '9876543210', userNames: '' }),
    ],
  });
  const list = (accounts = [account], platform = 'youtube') =>
    listAccountDestinations(platform, accounts, [platformDestination()]).map(({ name, type, isSelected }) => [
      name,
      type,
      isSelected,
    ]);
  expect(list()).toEqual([
    ['Harbour Nights', 'channel', true],
    ['Harbour Nights', 'channel', false],
  ]);
  const bare = connectedAccount({ destinations: [] });
  // An account that offers nothing is listed itself, under its own name.
  expect(list([bare])).toEqual([['Harbour Radio', 'channel', false]]);
  // On telegram the account does not stand in for a missing destination, so the list is empty.
  expect(list([{ ...bare, platform: 'telegram' }], 'telegram')).toEqual([]);
});

test("destinations are in the platform's own groups; the rest comes last", () => {
  const labels = (platform: string, ...types: string[]) =>
    groupDestinationsByType(
      platform,
      types.map((type) => ({ type })),
    ).map(({ label, entries }) => `${label}: ${entries.map(({ type }) => type).join()}`);
  // The types go in out of order to show that the groups set the order. "group" belongs to none of
  // them and lands in the extra last group.
  expect(labels('youtube', 'group', 'page', 'channel')).toEqual([
    'Channels: channel',
    'Other destinations: page',
    'Other destinations: group',
  ]);
  // Two types share one heading here and stay in the order given.
  expect(labels('linkedin', 'page', 'profile', 'organization')).toEqual([
    'Personal profile: profile',
    'Organizations: page,organization',
  ]);
});
