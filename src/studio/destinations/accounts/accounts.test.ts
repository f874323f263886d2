/*
 * Checks how the list of destinations stays in step with the connected accounts and with what is
 * saved between launches. Flags from the server are merged into the list, the list is written to
 * text and read back, and followAccounts then matches the result against the accounts present.
 * Several checks use toBe on purpose: an unchanged list or record must come back as the same
 * object, not as an equal copy.
 */
import { expect, test } from 'vitest';
import { whyLeftOut } from '../records/selection';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from '../records.fixture';
import { followAccounts, mergeServerSelectedDestinations } from './reconciliation';
import { readSavedDestinations, writeSavedDestinations } from './savedDestinations';
import { type ServerFlags, serverFlagsOf, withNewFlags } from './serverFlags';

test('a selection on another device is applied here, once', () => {
  const page = accountEntry({ destinationId: 'p1', destinationName: 'Pier 9', isSelected: true });
  const facebook = connectedAccount({ platform: 'facebook', accountId: 'f1', destinations: [page] });
  const merged = mergeServerSelectedDestinations([], [facebook]);
  expect(merged).toMatchObject([
    { id: 'server-selected:facebook:f1:p1', name: 'Facebook - Pier 9', externalId: 'p1', enabled: true },
  ]);
  // The second merge finds the record by platform and externalId, sees it enabled and Ready with
  // no detail to fill in, and so returns the very same array.
  expect(mergeServerSelectedDestinations(merged, [facebook])).toBe(merged);

  const deselected = { ...facebook, destinations: [{ ...page, isSelected: false }] };
  expect(mergeServerSelectedDestinations(merged, [deselected])).toMatchObject([{ enabled: false, status: 'Ready' }]);
  // An entry without a boolean isSelected is skipped before the merge, so a server that says
  // nothing does not deselect the page.
  const silent = { ...facebook, destinations: [accountEntry({ destinationId: 'p1' })] };
  expect(mergeServerSelectedDestinations(merged, [silent])).toBe(merged);
});

test('a selection of another device does not take a destination off air', () => {
  const live = platformDestination({ enabled: false, status: 'VERO' });
  const account = connectedAccount({ destinations: [accountEntry({ isSelected: true })] });
  // Selecting turns enabled on but must keep VERO, where another status would be reset to Ready.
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
  // The disabled YouTube destination UC2 is dropped. The other three come back disabled and
  // waiting, since neither a key nor an account is there yet.
  expect(saved.destinations.map((one) => [one.platform, one.externalId, one.enabled, one.isWaiting])).toEqual([
    ['rtmp', undefined, false, true],
    ['tiktok', undefined, false, true],
    ['youtube', 'UC1', false, true],
  ]);
  // Records that wait still count as selected, so writing them again loses none of them. Only the
  // live status differs, as it does not outlast a launch.
  expect(writeSavedDestinations(saved.destinations)).toBe(
    text.replace('"status":"VERO"', '"status":"Ready"').replace(',"veroStatus":"vero"', ''),
  );
  expect(saved.destinations[0]).not.toHaveProperty('veroStatus');
});

// Covers text that is not JSON, JSON of the wrong type, and lists whose items are unusable. Each
// gives the empty result and must not throw.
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
    serverFlags: {},
  });
});

test('what is selected follows the accounts: it waits without one, and moves on to another that offers the same page', () => {
  const pageOf = (accountId: string, given = {}) =>
    connectedAccount({
      platform: 'facebook',
      accountId,
      destinations: [accountEntry({ destinationId: 'p1', destinationName: 'Pier 9' })],
      ...given,
    });
  const page = platformDestination({ platform: 'facebook', accountId: 'f1', externalId: 'p1' });
  const follow = (...accounts: ReturnType<typeof pageOf>[]) => followAccounts([page], accounts);
  expect(follow(pageOf('f1'))[0]).toBe(page);
  // Account f2 takes over the page, but the record keeps its own id.
  expect(follow(pageOf('f2'))).toMatchObject([{ id: page.id, accountId: 'f2', enabled: true }]);
  expect(follow()).toMatchObject([{ enabled: false, isWaiting: true }]);
  // An account that needs a new login is not usable, yet it is still in the list, so the name Pier
  // 9 can be read from it while the destination waits.
  const [ended] = follow(pageOf('f1', { needsReauth: true }));
  expect(ended && [ended.destinationName, whyLeftOut(ended)]).toEqual(['Pier 9', 'Connect the account']);
  expect(ended && followAccounts([ended], [pageOf('f1')])).toMatchObject([{ enabled: true, status: 'Ready' }]);
  const deselected = { ...page, enabled: false };
  // A destination that the operator switched off must not start to wait, or it would come back by
  // itself with the account.
  expect(followAccounts([deselected], [])).toEqual([deselected]);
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
  // Once the flag of f1 is known it is blanked, so an old selection is not applied a second time.
  expect(flags(serverFlagsOf(accounts))).toEqual([undefined, undefined]);
});
