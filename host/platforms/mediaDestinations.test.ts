/*
 * Checks how stored destinations become items for the media API, and how one spelling of a
 * platform maps to its key and to its names in two APIs. RTMP destinations and platform
 * destinations are built differently, so each kind has its own cases. The name table at the end
 * calls the three functions of `platformKeys` directly.
 */
import { expect, test } from 'vitest';
import { buildSelectedDestinationsForMedia } from './mediaDestinations';
import { desktopPlatformToMobilePlatform, normalizePlatformKey, normalizePlatformName } from './platformKeys';

/**
 * The spaces around the address and the key are deliberate: they have to be gone from both the
 * item and its `key`.
 */
const rtmp = { type: 'rtmp', platform: 'rtmp', rtmpUrl: ' rtmp://a.example/live ', streamKey: ' k ' } as const;

test('a custom server is identified by its address and key, and has no account', () => {
  const [item] = buildSelectedDestinationsForMedia([rtmp]);
  // `toEqual` also fails on extra fields, which proves that no `accountId` is sent. Its place in
  // the key stays empty, hence the two colons after `rtmp`.
  expect(item).toEqual({
    key: 'Custom RTMP:rtmp::rtmp://a.example/live:k',
    isSelected: true,
    platformType: 'custom',
    platform: 'Custom RTMP',
    destinationName: 'Custom RTMP',
    serviceName: 'Custom RTMP',
    serverURL: 'rtmp://a.example/live',
    streamKey: 'k',
    userNames: 'Custom RTMP',
    pictureURL: '',
  });
});

test('a custom server that fails can be told from the others', () => {
  // Both records share address and stream key, so only the `id` can tell them apart.
  const items = buildSelectedDestinationsForMedia([
    { ...rtmp, id: 'hall' },
    { ...rtmp, id: 'quay' },
  ]);
  expect(items.map(({ destinationId }) => destinationId)).toEqual(['hall', 'quay']);
});

test('a stream key of Instagram belongs to an account', () => {
  // The same server under Instagram is no longer `custom`. The account id is sent, and it fills
  // the place in the key that was empty before.
  expect(buildSelectedDestinationsForMedia([{ ...rtmp, platform: 'instagram', accountId: 'i1' }])).toMatchObject([
    { key: 'Instagram:rtmp:i1:rtmp://a.example/live:k', accountId: 'i1', platformType: 'accountWithRTMP' },
  ]);
});

test('a platform destination is identified by its id, and shown with a readable name', () => {
  // Twelve digits look like an internal id, so the account's name has to be shown instead. The
  // external id still identifies the item.
  const youtube = {
    type: 'platform',
    platform: 'youtube',
    externalId: 'UC1',
    destinationName: '123456789012',
  } as const;
  expect(buildSelectedDestinationsForMedia([{ ...youtube, accountName: 'Harbour Radio' }])).toMatchObject([
    { key: 'UC1', destinationId: 'UC1', destinationName: 'Harbour Radio', platformType: 'accounts' },
  ]);
  expect(buildSelectedDestinationsForMedia([{ ...youtube, platform: 'telegram' }])).toMatchObject([
    { platformType: 'accountsWithDestinations' },
  ]);
});

test('disabled destinations are left out', () => {
  // An empty entry in the list is skipped as well. The other cases have no `enabled` field at all
  // and count as enabled.
  expect(buildSelectedDestinationsForMedia([{ ...rtmp, enabled: false }, undefined])).toEqual([]);
});

// The user API name changes only for platforms that are connected through an account, so ' Vimeo '
// keeps even its spaces there. The key `amazonVero` does not survive lowercasing, yet the media
// API name must still be found for it. An empty name means a custom server to the media API.
test.each([
  { given: 'GOOGLE', key: 'youtube', userApi: 'YouTube', mediaApi: 'YouTube' },
  { given: ' Tik Tok ', key: 'tiktok', userApi: 'TikTok', mediaApi: 'TikTok' },
  { given: ' Vimeo ', key: 'vimeo', userApi: ' Vimeo ', mediaApi: 'Vimeo' },
  { given: 'amazon live', key: 'amazonVero', userApi: 'amazon live', mediaApi: 'Amazon Live' },
  { given: 'amazonVero', key: 'amazonvero', userApi: 'amazonVero', mediaApi: 'Amazon Live' },
  { given: 'Quay TV', key: 'quay tv', userApi: 'Quay TV', mediaApi: 'Quay TV' },
  { given: '', key: '', userApi: '', mediaApi: 'Custom RTMP' },
])('"$given" is known as "$key"', ({ given, key, userApi, mediaApi }) => {
  expect([normalizePlatformKey(given), normalizePlatformName(given), desktopPlatformToMobilePlatform(given)]).toEqual([
    key,
    userApi,
    mediaApi,
  ]);
});
