/*
 * Fixes the rules for single records: which destination a message from the service refers to,
 * which ids it reports as receiving, when two records or accounts match, and what the form for an
 * operator's own server accepts, changes and shows. Most checks are tables in which neighbouring
 * rows differ in one detail, so the pair shows what decides the result.
 */
import { expect, test } from 'vitest';
import type { DestinationRecord, DestinationStatus } from '../../../../bridge/broadcast/platforms';
import { platformDestination, rtmpDestination } from '../records.fixture';
import { accountMatchesDestination, sameDestinationTarget } from './accounts';
import {
  destinationMatchesRef,
  extractDestinationRef,
  extractVeroDestinationIds,
  findReferenced,
  isOwnActiveVero,
} from './reference';
import { applyRtmpDestinationEdit, endsWithKey, validateRtmpDestination } from './rtmp';
import { whyLost } from './selection';

/**
 * The rows below rely on the fixture's defaults: id `youtube-uc1-1`, external id `UC1`, account
 * `y1` and the name "Harbour Nights".
 */
const youtube = platformDestination();

// An id is enough by itself, whatever its case or the spaces around it. A name counts only beside
// the platform, and an external id that differs outweighs a name that is equal. With a platform
// and an account, the account's id decides.
test.each([
  { payload: { destination: { externalId: ' uc1 ' } }, matches: true },
  { payload: { destinationId: 'YOUTUBE-UC1-1' }, matches: true },
  { payload: { id: 'other', name: 'Harbour Nights' }, matches: false },
  { payload: { id: 'other', platform: 'YouTube', name: 'harbour nights' }, matches: true },
  { payload: { externalId: 'UC2', destinationName: 'Harbour Nights' }, matches: false },
  { payload: { platform: 'youtube', account: { id: 'y1' } }, matches: true },
  { payload: { platform: 'youtube', account: { id: 'y2' } }, matches: false },
  { payload: { details: { platformName: 'twitch' } }, matches: false },
  { payload: {}, matches: false },
  { payload: 'a text', matches: false },
])('$payload names the destination: $matches', ({ payload, matches }) => {
  expect(destinationMatchesRef(youtube, extractDestinationRef(payload))).toBe(matches);
});

// The id `77` is not one of the record's own, so only the platform and the name together can
// identify the server. Rows that lack either one, or name another platform, must not match. Both
// spellings of custom RTMP are understood.
test.each([
  { payload: { platform: 'Custom RTMP', destinationId: '77', destinationName: 'Hall' }, matches: true },
  { payload: { platform: 'custom_rtmp', externalId: '77', name: 'hall' }, matches: true },
  { payload: { externalId: '77', name: 'Hall' }, matches: false },
  { payload: { externalId: '77', platform: 'rtmp' }, matches: false },
  { payload: { platform: 'Custom RTMP', destinationId: '77' }, matches: false },
  { payload: { platform: 'YouTube', destinationName: 'Hall' }, matches: false },
])("$payload names the operator's own server: $matches", ({ payload, matches }) => {
  expect(destinationMatchesRef(rtmpDestination({ name: 'Hall' }), extractDestinationRef(payload))).toBe(matches);
});

// The name fits both records, so a result based on it would include the profile as well. The id
// has to decide, whether it is Studio's own or the platform's.
test.each([
  { destinationId: 'facebook-p2', platform: 'Facebook', destinationName: 'Pier 9' },
  { destinationId: 'p2', platform: 'Facebook', destinationName: 'Pier 9' },
  { destinationId: 'p2' },
])('of a profile and a page with the same name, %j means the page', (payload) => {
  // `map` returns a plain array, so the cast is needed to treat both records as present.
  const [profile, page] = ['p1', 'p2'].map((externalId) =>
    platformDestination({ id: `facebook-${externalId}`, platform: 'facebook', externalId, destinationName: 'Pier 9' }),
  ) as [DestinationRecord, DestinationRecord];
  expect(findReferenced([profile, page], extractDestinationRef(payload))).toEqual([page]);
});

// In the third row, 2 is left out because it is not connected, the entry with only a name counts
// as a stranger, and the second 1 is a duplicate. Numbers become text. The last row differs from
// the first two: the service did report, and nobody is receiving, so `hasData` is true.
test.each([
  { reported: [], expected: { veroIds: [], hasData: false, strangers: 0 } },
  { reported: 'none', expected: { veroIds: [], hasData: false, strangers: 0 } },
  {
    reported: [{ id: 1, status: 'publishing' }, { id: 2, connected: false }, { pageId: 3 }, { name: 'x' }, { id: 1 }],
    expected: { veroIds: ['1', '3'], hasData: true, strangers: 1 },
  },
  { reported: [{ id: 1, state: 'Disconnected' }], expected: { veroIds: [], hasData: true, strangers: 0 } },
])('the service reports $reported', ({ reported, expected }) => {
  expect(extractVeroDestinationIds(reported)).toEqual(expected);
});

// An equal stream id is necessary but not sufficient. The last two rows have the right id and are
// still refused, one for its failed answer and one for its source.
test.each([
  [{ streamId: ' s1 ' }, true],
  [{ streamId: 's2' }, false],
  [{ streamId: 's1', ok: false }, false],
  [{ streamId: 's1', broadcastSource: 'MOBILE_APP' }, false],
])('%j is this broadcast: %s', (answer, expected) => {
  expect(isOwnActiveVero(answer, 's1')).toBe(expected);
  expect(isOwnActiveVero({ streamId: '' }, '')).toBe(false);
});

test('upper and lower case matter in destinations, but not in accounts', () => {
  // Only the case of the platform differs here, and that is enough to make it another target.
  expect(sameDestinationTarget(youtube, { ...youtube, platform: 'YouTube' })).toBe(false);
  // The account's id `x` differs from the record's `y1`, so the match can come only from `UC1` in
  // the account's list. The last check takes that id away from the destination, and the match is
  // gone.
  const account = { platform: 'YouTube', accountId: 'x', destinations: [{ destinationId: 'UC1' }] };
  expect(accountMatchesDestination(youtube, account)).toBe(true);
  expect(accountMatchesDestination({ ...youtube, externalId: '' }, account)).toBe(false);
});

/**
 * Valid as it stands, as the first row confirms, so a refusal comes from the field that a row
 * replaces.
 */
const draft = { name: 'Hall', rtmpUrl: 'rtmp://127.0.0.1:1935/live', streamKey: 'key' };

test.each([
  [{}, undefined],
  [{ name: 'x'.repeat(80) }, undefined],
  [{ name: 'x'.repeat(81) }, 'Destination name is too long'],
  [{ name: ' ' }, 'Enter a destination name'],
  [{ streamKey: '' }, 'Stream Key is required'],
  [{ streamKey: 'a\tb' }, 'Stream Key contains invalid characters'],
  [{ rtmpUrl: 'RTMPS://live.example.com/app?x=1' }, undefined],
  [{ rtmpUrl: 'rtmp://live.example.com:1936/app' }, undefined],
  [{ rtmpUrl: 'rtmp://127.0.0.1/live' }, 'Server URL is not valid'],
  [{ rtmpUrl: 'rtmp://studio/live' }, 'Server URL is not valid'],
  [{ rtmpUrl: 'rtmp://studio:1935/live' }, undefined],
  [{ rtmpUrl: 'rtmp://studio/' }, undefined],
  [{ rtmpUrl: 'rtmp://a_b.com/live' }, 'Server URL is not valid'],
  [{ rtmpUrl: 'rtmp://a.com/my live' }, 'Server URL is not valid'],
  [{ rtmpUrl: 'https://a.com/live' }, 'Server URL is not valid'],
  [{ rtmpUrl: 'rtmp://live.example.net/app/{stream_key}' }, 'Remove the part in braces from the server URL'],
  [{ rtmpUrl: 'rtmp://live.example.net/app/' }, undefined],
])('%j is refused with %s', (given, expected) => {
  const checked = validateRtmpDestination({ ...draft, ...given });
  // `error` exists only on a refused result, so `ok` has to be tested before it is read.
  expect(checked.ok ? undefined : checked.error).toBe(expected);
});

// Spaces around both values and a slash at the end of the URL do not hide the key: the first row
// still ends with `abcd-1234`.
test.each([
  [{ rtmpUrl: ' rtmp://live.example.net/app/abcd-1234/', streamKey: 'abcd-1234 ' }, true],
  [{ rtmpUrl: 'rtmp://live.example.net/app', streamKey: 'abcd-1234' }, false],
  [{ rtmpUrl: 'rtmp://live.example.net/app/', streamKey: '' }, false],
])('%o ends with the key: %s', (stream, isSo) => {
  expect(endsWithKey(stream)).toBe(isSo);
});

// The advice to check the key, server and page is added only while the destination's id is absent
// from `keptIds`. Once it is there, the service's own reason stands alone.
test.each<{ is: string; status?: DestinationStatus; keptIds?: string[]; reads: string }>([
  { is: 'lost before it has kept the show', reads: "Gone. Check the key, the server and the platform's page." },
  { is: 'lost later', keptIds: [rtmpDestination().id], reads: 'Gone' },
  { is: 'selected again after it was lost', status: 'Ready', reads: '' },
])('the row of a server that is $is says "$reads"', ({ status = 'Offline', keptIds = [], reads }) => {
  // The error stays on the record in each row, so the last one shows that the status decides: a
  // destination that is `Ready` again reads as nothing.
  expect(whyLost(rtmpDestination({ status, veroError: 'Gone' }), keptIds)).toBe(reads);
});

test('an edit keeps the fields that it leaves out', () => {
  const instagram = rtmpDestination({ accountId: 'i1', accountName: 'Mara' });
  // The blank name must leave "Town hall" in place, while the URL and the key are stored without
  // their spaces.
  const edit = { name: ' ', rtmpUrl: ' rtmp://b.example/live ', streamKey: ' new ' };
  const [edited] = applyRtmpDestinationEdit([instagram], instagram.id, edit);
  // The edit says nothing about the account, so `i1` and "Mara" have to survive. `savedKeyId` is
  // emptied along with the change of key.
  expect(edited).toEqual({ ...instagram, rtmpUrl: 'rtmp://b.example/live', streamKey: 'new', savedKeyId: '' });
  // An account id that is given but empty is different from one left out: it removes the property
  // altogether, which is why the check looks for the property and not for its value.
  const [cleared] = applyRtmpDestinationEdit([instagram], instagram.id, { ...edit, accountId: '' });
  expect(cleared).not.toHaveProperty('accountId');
});
