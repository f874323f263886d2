/*
 * Tests how the service's answers about one production are merged into what Studio already knows
 * of guests, links, channels and pictures. Most cases build a state by applying a first list to
 * `empty`, sometimes change it locally, then apply another list and look at the result. Each
 * builder makes a valid record that a case overrides in a few fields. Time matters only as a
 * number here: a list counts as asked for at 1000 unless a case says otherwise, and local
 * decisions are stamped before or after that. Several cases compare by identity, because unchanged
 * objects must survive a merge.
 */
import { expect, test } from 'vitest';
import type { ContributionRecord, ListedInvite } from '../../../bridge/guests/production';
import {
  contributionToRelay,
  type GuestRecord,
  inviteToRelay,
  mediaOriginOf,
  type RelayRecord,
  shareScreenRelay,
} from '../remote';
import { type ChannelMap, soundPart } from '../sound';
import { type FreshList, isHalfKnown, withFreshList } from './freshList';

/**
 * `withFreshList` is generic, so this gives the constraint of its state. The fixtures must
 * therefore hold every field that the merge may read, such as `metGuests`, and not just those it
 * writes.
 */
type GuestState = Parameters<typeof withFreshList>[0];

const production = { id: 'p' };
const mediaOrigin = mediaOriginOf('https://media.test/live/');
/**
 * By default this computer has stored no links, and nothing has been removed by the operator,
 * because `removed` is left out.
 */
const given = { mediaOrigin, linksOf: () => undefined };
/**
 * This relay has no production, so no list can claim it. The merge keeps it behind guests and
 * links, which is why cases can cut it off with `slice(0, -1)`.
 */
const placeholder: RelayRecord = {
  id: 'relay-multi',
  sourceType: 'multi-device',
  name: 'Relay',
  status: '',
  stage: 'hidden',
};
/**
 * The list counts as read already, because `isHalfKnown` answers false for a state that has not
 * had its first list.
 */
const empty: GuestState = {
  relays: [placeholder],
  absentGuests: [],
  guestNames: {},
  metGuests: {},
  channels: {},
  restingChannels: {},
  remoteProduction: null,
  remoteInvite: null,
  audiencePicture: null,
  isGuestListRead: true,
  system: 'studio',
  isVero: false,
  isStartingVero: false,
  recoveryBanner: null,
};

/**
 * The given fields are spread last, so an explicit `inviteId: undefined` takes away the default
 * link. The cases about unnamed links depend on that.
 */
const guest = (fields: Partial<ContributionRecord> = {}): ContributionRecord => ({
  id: 'c1',
  label: 'Ana',
  status: 'vero',
  admissionStatus: 'pending',
  inviteId: 'i1',
  preview: { authorization: { token: 't' } },
  ...fields,
});
/**
 * By default the link is active, meant for nobody in particular and without a webinar role, so it
 * qualifies as the one offered to guests.
 */
const invite = (fields: Partial<ListedInvite> = {}): ListedInvite => ({
  id: 'i1',
  productionId: 'p',
  name: '',
  role: 'guest',
  status: 'active',
  maxUses: 2,
  useCount: 0,
  requireVarNeloAuth: false,
  allowBackstageChat: true,
  expiresAt: '2030',
  createdAt: '2026',
  revokedAt: null,
  invitee: null,
  ...fields,
});
const fresh = (fields: Partial<FreshList> = {}): FreshList => ({
  production,
  contributions: [guest()],
  invites: [],
  askedAt: 1000,
  ...fields,
});
/**
 * Imitates what has happened in Studio since the last list. Only relays with a `contributionId`
 * change; the placeholder stays the same object.
 */
const change = (state: GuestState, fields: Partial<GuestRecord>): GuestState => ({
  ...state,
  relays: state.relays.map((relay) => (relay.contributionId ? { ...relay, ...fields } : relay)),
});

// Each row names only the fields it is about, since `toMatchObject` ignores the others.
test.each<[string, Partial<ContributionRecord>, Partial<GuestRecord>]>([
  ['who waits', {}, { admissionStatus: 'pending', stage: 'hidden', enabled: false, subscribeStatus: 'idle' }],
  ['on the program', { admissionStatus: 'approved', tallyState: 'program' }, { stage: 'program', enabled: true }],
  // An older service only sends the tally.
  ['on Preview', { admissionStatus: undefined, tallyState: 'preview' }, { admissionStatus: 'approved' }],
  ['who is muted', { status: 'muted' }, { status: 'ready', contributorSelfMuted: true, subscribeStatus: 'idle' }],
  ['without credentials', { preview: {} }, { subscribeStatus: 'missing-credentials' }],
  ['with unsafe addresses', { contributorPictureUrl: 'http://a.test/a.png' }, { guestPictureUrl: null }],
  [
    'with a profile',
    { contributorProfile: { bio: ' Hi ', linkedinUrl: 'https://linkedin.com.evil.test/', websiteUrl: 'javascript:1' } },
    { guestProfile: { bio: 'Hi', linkedinUrl: '', websiteUrl: '' } },
  ],
])('a guest %s', (_who, fields, expected) => {
  // The path `/live/` of the media address must not return in the preview address: only the origin
  // is kept, and the stream name joins production `p` and contribution `c1`.
  expect(contributionToRelay(guest(fields), production, mediaOrigin)).toMatchObject({
    id: 'production:c1',
    slotId: 'c1',
    inviteId: 'i1',
    guestName: 'Ana',
    whepPreviewUrl: 'https://media.test/webrtc/whep/?app=vero&stream=p_c1_camera',
    ...expected,
  });
});

// A missing field means "on" only for a guest who has reported before: `true` becomes `false`. For
// one who never reported, it stays unknown, so `undefined` must not turn into `false`.
test.each([
  { reported: true, isOff: false },
  { reported: undefined, isOff: undefined },
])('a list that does not name the camera of a guest who had reported $reported says $isOff', ({ reported, isOff }) => {
  const before = withFreshList(empty, fresh({ contributions: [guest({ videoMuted: reported })] }), given);
  expect(withFreshList(before, fresh(), given).relays[0]?.contributorVideoMuted).toBe(isOff);
});

test('a shared screen needs credentials of its own', () => {
  const sharePreview = { whepPreviewUrl: 'https://media.test/share', authorization: { token: 's' } };
  const shared = shareScreenRelay(guest({ sharing: true, sharePreview }), production, mediaOrigin);
  expect(shared).toMatchObject({ id: 'production:c1:share', name: 'Ana - screen', stage: 'program', enabled: true });
  // The guest still has the token `t` for the camera here, but it must not be borrowed for the
  // screen.
  expect(shareScreenRelay(guest({ sharing: true }), production, mediaOrigin)).toBeNull();
});

test('a list without news keeps every object', () => {
  const full = fresh({ invites: [invite({ id: 'i2' })] });
  const state = withFreshList(empty, full, given);
  expect(state.relays.map(({ id }) => id)).toEqual(['production:c1', 'invite:p:i2', 'relay-multi']);
  // The clone has equal values in new objects, so this passes only if the merge compares by value
  // and then returns the very state it was given. A single rebuilt field, such as a new `channels`
  // object, would break it.
  expect(withFreshList(state, structuredClone(full), given)).toBe(state);

  // A second guest makes the relay list a new array, yet the entry of the first guest must remain
  // the same object.
  const more = withFreshList(state, { ...full, contributions: [guest(), guest({ id: 'c2' })] }, given);
  expect(more.relays[0]).toBe(state.relays[0]);
});

test('guests with the same name have separate channels', () => {
  // Two equal names, and three that could be mistaken for channels of the mixer itself. Channels
  // are keyed by guest id, so five guests and the two existing channels make seven.
  const names = ['Ana', 'Ana', 'System', 'OBS', 'Master'];
  const contributions = names.map((label, index) => guest({ id: `c${index}`, label, admissionStatus: 'approved' }));
  const channels: ChannelMap = { Master: { gain: 75, muted: false }, 'System Audio': { gain: 10, muted: true } };
  const state = withFreshList({ ...empty, channels }, fresh({ contributions }), given);
  expect(state.channels).toMatchObject(channels);
  expect(Object.keys(state.channels)).toHaveLength(names.length + 2);
  expect(state.channels['guest:c1']).toMatchObject({ label: 'Ana', muted: false });
});

// `c1` is in the list, so the name stays. `c0` is neither listed, absent nor in `metGuests`, so
// `namesOf` drops it.
test('a guest keeps the name that the operator has given, for as long as they can come back', () => {
  const guestNames = { 'production:c1': 'Dr. Ana', 'production:c0': 'Ben' };
  const state = withFreshList({ ...empty, guestNames }, fresh(), given);
  expect([state.relays[0]?.guestName, Object.keys(state.guestNames)]).toEqual(['Dr. Ana', ['production:c1']]);
});

// The number says whether the guest remains: a lost connection to the service is no reason to
// remove somebody who can still be heard here, unless they have left on purpose.
test.each<[string, Partial<GuestRecord>, Partial<ContributionRecord>, number]>([
  ['is heard here', { isHeard: true }, {}, 1],
  ['is heard no more', { isHeard: false }, {}, 0],
  ['was heard until they left', { isHeard: true }, { endedReason: 'left' }, 0],
])('a guest who is lost to the service, and %s', (_who, local, fields, remain) => {
  const sharePreview = { whepPreviewUrl: 'https://media.test/share', authorization: { token: 's' } };
  // The guest shares a screen too, so the case also shows that the screen stays or goes together
  // with its guest.
  const ana = guest({ admissionStatus: 'approved', sharing: true, sharePreview });
  const before = change(withFreshList(empty, fresh({ contributions: [ana] }), given), local);
  const lost = { ...ana, status: 'disconnected' as const, ...fields };
  const after = withFreshList(before, fresh({ contributions: [lost] }), given);
  expect(after.relays.slice(0, -1)).toEqual(remain ? before.relays.slice(0, -1) : []);
  expect(after.channels).toEqual(remain ? before.channels : {});
});

const leaves = (state: GuestState) =>
  withFreshList(state, fresh({ contributions: [guest({ status: 'disconnected' })] }), given);
/**
 * Starts from `empty`, so nothing but the two channel maps survives, and those only as far as they
 * can be written as JSON and restored.
 */
const restarts = ({ channels, restingChannels }: GuestState) => {
  const restored = soundPart.restore?.(JSON.parse(JSON.stringify({ channels, restingChannels })));
  return { ...empty, ...restored };
};

test.each([
  ['has lost the connection', leaves],
  ['is there when the Studio starts again', restarts],
])('a guest who was muted, and %s, comes back muted', (_what, happens) => {
  const admitted = fresh({ contributions: [guest({ admissionStatus: 'approved' })] });
  const muted = { ...withFreshList(empty, admitted, given).channels['guest:c1'], gain: 20, muted: true };
  const away = happens({ ...empty, channels: { 'guest:c1': muted } });
  // The active channel has to be gone first. Otherwise the next check could pass without the
  // settings having been kept in `restingChannels`.
  expect([away.relays, away.channels['guest:c1']]).toEqual([[placeholder], undefined]);
  expect(withFreshList(away, admitted, given).channels['guest:c1']).toMatchObject({
    gain: 20,
    muted: true,
    label: 'Ana',
  });
});

// A decision confirmed at 1500 is newer than a list asked for at 1000 and wins; one confirmed at
// 900 loses to the list. A mute that is still being saved wins without a time. A name has no such
// protection, so the list replaces it.
test.each<[string, Partial<GuestRecord>, number, Partial<GuestRecord>]>([
  ['an approval', { admissionStatus: 'approved', admissionConfirmedAt: 1500 }, 1000, { admissionStatus: 'approved' }],
  ['an old approval', { admissionStatus: 'approved', admissionConfirmedAt: 900 }, 1000, { admissionStatus: 'pending' }],
  ['a mute', { remoteAudioMuted: true, audioControlConfirmedAt: 1500 }, 1000, { remoteAudioMuted: true }],
  ['a mute on its way', { remoteAudioMuted: true, audioControlSaving: true }, 1000, { remoteAudioMuted: true }],
  ['a stage', { stage: 'program', tallyState: 'program', tallyConfirmedAt: 1500 }, 1000, { stage: 'program' }],
  ['their old name', { guestName: 'Eve', name: 'Eve' }, 1000, { guestName: 'Ana', name: 'Ana' }],
  ['a running preview', { subscribeStatus: 'connected' }, 1000, { subscribeStatus: 'connected' }],
])('a list asked for at 1000 meets %s', (_what, local, askedAt, expected) => {
  const state = change(withFreshList(empty, fresh(), given), local);
  expect(withFreshList(state, fresh({ askedAt }), given).relays[0]).toMatchObject(expected);
});

test('an older list does not undo what was added or removed since', () => {
  const made = { ...invite({ id: 'i9' }), universalLink: 'https://a.test/9' };
  const slot = { ...inviteToRelay(production, made, 0), addedAt: 1500 };
  const state = { ...empty, relays: [slot, placeholder], remoteInvite: made };
  // The list was asked for at 1000. It still names `c1`, removed at 1500, so that guest is hidden;
  // `i1` was removed at 900, so the list is newer and the link shows. `i9` is missing from the
  // list but was added at 1500, so it stays, and so does the offer of its link.
  const late = withFreshList(state, fresh({ invites: [invite()] }), {
    ...given,
    removed: new Map([
      ['production:c1', 1500],
      ['invite:p:i1', 900],
    ]),
  });
  expect(late.relays.map(({ id }) => id)).toEqual(['invite:p:i1', 'invite:p:i9', 'relay-multi']);
  expect(late.remoteInvite).toBe(made);
  // Asked for at 2000, this list is newer than `i9`, which now disappears, and the offer falls to
  // `i1`. No removals are passed this time, so `c1` is back: guest, link and placeholder make
  // three.
  const later = withFreshList(late, fresh({ invites: [invite()], askedAt: 2000 }), given);
  expect([later.relays.length, later.remoteInvite?.id]).toEqual([3, 'i1']);
});

test('after a restart, the newest working link is offered, from the storage of this computer', () => {
  const linksOf = (id: string) => (id === 'i1' ? { code: 'ABC', universalLink: 'https://a.test/1' } : undefined);
  const older = { id: 'i0', createdAt: '2025-12-31' };
  // `i2` is the newest but has expired, so it gets no slot and is not offered. Of the two active
  // links, `i1` is newer than `i0`, and as the second slot it is called "Guest Invite 2".
  const invites = [invite(older), invite(), invite({ status: 'expired', id: 'i2', createdAt: '2026-12-31' })];
  const state = withFreshList(empty, fresh({ invites, contributions: [] }), { ...given, linksOf });
  expect(state.relays[1]).toMatchObject({ inviteUrl: 'https://a.test/1', name: 'Guest Invite 2' });
  expect(state.remoteInvite).toMatchObject({ id: 'i1', code: 'ABC' });
});

// Both links start with no uses. One use and one newcomer fit together; two used links leave a
// choice, and two newcomers for a single use mean that one of them came otherwise. A wrong link
// would be worse than none, so the result is then empty.
test.each<[string, Partial<ListedInvite>[], number, string | undefined]>([
  ['the link that was used', [{ id: 'i1', useCount: 1 }, { id: 'i2' }], 1, 'i1'],
  [
    'no link if two were used',
    [
      { id: 'i1', useCount: 1 },
      { id: 'i2', useCount: 1 },
    ],
    2,
    '',
  ],
  ['no link if one of two newcomers has used none', [{ id: 'i1', useCount: 1 }, { id: 'i2' }], 2, ''],
])('a newcomer of whom the service names no link has come by %s', (_which, used, newcomers, expected) => {
  const links = [invite({ id: 'i1' }), invite({ id: 'i2' })];
  const before = withFreshList(empty, fresh({ contributions: [], invites: links }), given);
  const contributions = Array.from({ length: newcomers }, (_, index) =>
    guest({ id: `c${index}`, inviteId: undefined }),
  );
  const invites = used.map(invite);
  const after = withFreshList(before, fresh({ contributions, invites }), given);
  // The next list says nothing new.
  const later = withFreshList(after, fresh({ contributions, invites }), given);
  // In the second list no count has grown, so the link cannot be worked out again. It has to be
  // carried over from the relay that is already known.
  for (const state of [after, later]) expect(state.relays[0]?.inviteId ?? '').toBe(expected);
});

// The lists agree if the number of newcomers equals the number of new uses. Guests who have left
// or were revoked do not count as newcomers, and once a guest names a link, no comparison is
// needed.
test.each([
  { newcomers: 1, uses: 1, isHalf: false },
  { newcomers: 1, uses: 0, isHalf: true },
  { newcomers: 0, uses: 1, isHalf: true },
  { newcomers: 0, uses: 0, isHalf: false },
  { newcomers: 1, uses: 0, fields: { inviteId: 'i1' }, isHalf: false },
  { newcomers: 1, uses: 0, fields: { status: 'disconnected', endedReason: 'left' } as const, isHalf: false },
  { newcomers: 1, uses: 0, fields: { status: 'revoked' } as const, isHalf: false },
])('who has come while the lists were read is in one of them only: %o', ({ newcomers, uses, fields, isHalf }) => {
  // The first list records a use count of 0 on the slot of `i1`. Without that earlier count,
  // `arrivalsIn` would ignore the new use.
  const read = withFreshList(empty, fresh({ contributions: [], invites: [invite()] }), given);
  const contributions = Array.from({ length: newcomers }, () => guest({ inviteId: undefined, ...fields }));
  expect(isHalfKnown(read, { contributions, invites: [invite({ useCount: uses })] })).toBe(isHalf);
});

// An approval that this Studio did not give points to another Studio, so this one does not lead,
// unless it is on air itself. A waiting or automatically approved guest is no such sign.
test.each<[string, Partial<ContributionRecord>, Partial<GuestState>, boolean]>([
  ['a guest whom another Studio has let in', {}, {}, false],
  ['the same guest, and is on air', {}, { isVero: true }, true],
  ['a guest who waits', { admissionStatus: 'pending' }, {}, true],
  ['a guest who needed no approval', { autoApproved: true }, {}, true],
])('with %s, a Studio off air leads a production without a named leader: %s', (_who, fields, state, isLeading) => {
  const contributions = [guest({ admissionStatus: 'approved', ...fields })];
  expect(withFreshList({ ...empty, ...state }, fresh({ contributions }), given).remoteProduction?.isLeading).toBe(
    isLeading,
  );
});

test.each([
  { link: 'that Studio has made for the webinar', noted: true, scheduledFor: null, isOffered: false },
  { link: 'of a scheduled webinar', noted: false, scheduledFor: '2030-01-01', isOffered: false },
  { link: 'for guests', noted: false, scheduledFor: null, isOffered: true },
])('in a list that names no roles, the link $link is offered to guests: $isOffered', (one) => {
  // Spreading `false` adds nothing, so without a noted role the stored link has only its address.
  const linksOf = () => ({ universalLink: 'https://a.test/1', ...(one.noted && { webinarRole: 'attendee' as const }) });
  const webinar = { enabled: true, state: 'open' as const, scheduledFor: one.scheduledFor };
  const list = fresh({ production: { id: 'p', webinar }, invites: [invite()], contributions: [] });
  const first = withFreshList(empty, list, { ...given, linksOf });
  // `given` knows no stored links, so a role noted for the first list must now come from the slot
  // that the first merge has made.
  const next = withFreshList(first, list, given);
  for (const { relays, remoteInvite } of [first, next])
    expect([relays[0]?.inviteWebinarRole, remoteInvite?.id]).toEqual(
      one.isOffered ? [undefined, 'i1'] : ['attendee', undefined],
    );
});

// The lists here carry no `picturePublish`, so the address has to come from a guest. That needs
// both an open webinar and an admitted guest; a rehearsal is not enough.
test.each([
  { state: 'open', admissionStatus: 'approved', whipUrl: 'https://media.test/room' },
  { state: 'open', admissionStatus: 'pending', whipUrl: undefined },
  { state: 'rehearsal', admissionStatus: 'approved', whipUrl: undefined },
] as const)(
  'without an address for the audience, a $state webinar with an $admissionStatus attendee sends its picture to $whipUrl',
  (one) => {
    // The token is needed as well: `pictureOfGuests` passes over guests without one, even if they
    // name an address.
    const preview = { authorization: { token: 't' }, returnFeed: { picture: { whipUrl: 'https://media.test/room' } } };
    const attendee = guest({ admissionStatus: one.admissionStatus, webinarRole: 'attendee', preview });
    const webinar = { enabled: true, state: one.state };
    const state = withFreshList(empty, fresh({ production: { id: 'p', webinar }, contributions: [attendee] }), given);
    expect(state.audiencePicture?.whipUrl).toBe(one.whipUrl);
  },
);
