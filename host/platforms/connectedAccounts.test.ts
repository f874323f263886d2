/*
 * Feeds hand-written service answers to `normalizeAccounts` and checks the accounts and
 * destinations that come back. The cases vary where the platform is named, which fields hold the
 * id, names, type and selection, and how deep the data lies. Each case builds its own input and
 * shares no state with the others, so one can be changed alone.
 */
import { expect, test } from 'vitest';
import { normalizeAccounts } from './connectedAccounts';

/**
 * Joins the destinations of all accounts into one list, for the cases that care only about
 * destinations.
 */
const destinationsOf = (data: unknown) => normalizeAccounts(data).flatMap(({ destinations }) => destinations);

test('an account that appears several times in an answer is listed once', () => {
  // The account has no field but `channelId` for its id, and the channel inside it repeats that
  // id. The channel must end up as a destination and not as a second account.
  const account = { platform: 'YouTube', channelId: 'UC1', channels: [{ id: 'UC1', title: 'Harbour Nights' }] };
  const accounts = normalizeAccounts({ data: { accounts: [account] } });
  expect(accounts).toHaveLength(1);
  expect(accounts[0]).toMatchObject({ platform: 'youtube', accountId: 'UC1' });
  expect(accounts[0]?.destinations).toMatchObject([
    { destinationId: 'UC1', destinationName: 'Harbour Nights', destinationType: 'channel' },
  ]);
  // Without an id in the answer, the account would otherwise get a new one in each place.
  expect(normalizeAccounts({ data: { accounts: [{ platform: 'kick', displayName: 'Mara' }] } })).toHaveLength(1);
});

test('the platform can be the name of the field', () => {
  // The record names no platform itself, so it has to come from the key `facebook`. The text
  // 'deselected' must be read as the boolean false.
  const facebook = { id: 'f1', name: 'Mara Lind', pages: [{ id: 'p1', name: 'Pier 9', isSelected: 'deselected' }] };
  expect(normalizeAccounts({ facebook })).toMatchObject([
    {
      platform: 'facebook',
      accountId: 'f1',
      destinations: [{ destinationId: 'p1', destinationType: 'page', isSelected: false }],
    },
  ]);
});

test('a platform that is only flagged as connected gets an account, unless there is a real one', () => {
  // Nothing but a flag is known here, so the id is made up from the platform: `twitch:connected`.
  const flags = { connectedPlatforms: { twitch: true } };
  expect(normalizeAccounts(flags)).toMatchObject([{ accountId: 'twitch:connected', displayName: 'Twitch' }]);
  // The `login` serves as the account id. Because a Twitch account now exists, the flag must not
  // add a second entry.
  const real = { ...flags, accounts: [{ platform: 'twitch', login: 'harbournights' }] };
  expect(normalizeAccounts(real).map(({ accountId }) => accountId)).toEqual(['harbournights']);
});

// A type in the record counts only if it suits the platform: `group` works for Telegram, but on
// Facebook it gives way to `page` under "pages" and to `custom` under "destinations". A `custom`
// type yields to what the field says, and without any hint a Twitch destination is a channel.
test.each([
  { platform: 'youtube', field: 'channels', given: { type: 'custom' }, expected: 'channel' },
  { platform: 'youtube', field: 'channels', given: { type: 'page' }, expected: 'page' },
  { platform: 'telegram', field: 'channels', given: { type: 'Groups' }, expected: 'group' },
  { platform: 'facebook', field: 'destinations', given: { type: 'group' }, expected: 'custom' },
  { platform: 'facebook', field: 'pages', given: { type: 'group' }, expected: 'page' },
  { platform: 'twitch', field: 'destinations', given: {}, expected: 'channel' },
])('$given of $platform under "$field" is a $expected', ({ platform, field, given, expected }) => {
  // The computed key places the single destination under the field that the row is about.
  const [destination] = destinationsOf([{ platform, id: 'a', [field]: [{ id: 'd', name: 'Pier 9', ...given }] }]);
  expect(destination?.destinationType).toBe(expected);
});

test.each([
  { name: 'said outright', pages: [{ id: 'p', selected: false }], expected: false },
  { name: 'by the list that it stands in', pages: [], expected: true },
])('the selection is read: $name', ({ pages, expected }) => {
  // The list names `p` in both rows. In the first, the page's own `selected: false` wins over the
  // list. In the second there are no pages, so the destination is taken from the list itself and
  // counts as selected.
  const account = { platform: 'facebook', id: 'a', pages, selectedDestinations: [{ id: 'p' }] };
  expect(destinationsOf([account]).map(({ isSelected }) => isSelected)).toEqual([expected]);
  // Neither the page nor the list says anything here. The property must then be absent, because
  // false would claim that the user deselected it.
  expect(destinationsOf([{ ...account, pages: [{ id: 'p' }], selectedDestinations: [] }])[0]).not.toHaveProperty(
    'isSelected',
  );
});

test('names are readable', () => {
  const [account] = normalizeAccounts([
    {
      platform: 'youtube',
      id: '1',
      name: '123456789',
      username: '@harbour',
      channels: [
        { id: 'c1', displayName: '123456789', title: 'Pier' },
        { id: 'c2', displayName: '987654321' },
      ],
    },
  ]);
  // The name '123456789' consists of digits only and counts as an internal id, so the username is
  // shown instead, without its @.
  expect(account).toMatchObject({ displayName: 'harbour', username: 'harbour' });
  // The first channel skips its numeric name and takes the title. The second has nothing readable
  // and borrows the account's name.
  expect(account?.destinations.map(({ destinationName }) => destinationName)).toEqual(['Pier', 'harbour']);
});

test('an account that the platform no longer accepts is marked', () => {
  expect(normalizeAccounts([{ platform: 'kick', accountId: '1', needsReauth: true }])).toMatchObject([
    { needsReauth: true },
  ]);
});

// The last row holds an account that would otherwise be valid, but nested in so many lists that it
// is expected not to be found. The outermost brackets of each row are only the argument list of
// `test.each`.
test.each([['text'], [7], [null], [{ accounts: 'none' }], [[[[[[[[[[{ platform: 'kick', id: '1' }]]]]]]]]]]])(
  '%j holds no accounts',
  (data) => {
    expect(normalizeAccounts(data)).toEqual([]);
  },
);
