/*
 * Checks who gets each sound by running the operator's choices through whoHears and then
 * planBroadcastRoutes. In the large table a row is a sound and a column is a key: heardBy builds
 * the state, presses the key, plans the one route and spells the listeners as letters. Sends take
 * no account of a mute or a solo, so heardBy adds isSilent itself. The two later tests cover
 * people who take no part, and the microphone in a webinar.
 */
import { expect, test } from 'vitest';
import type { RemoteSource } from '../../composition';
import { type GuestRecord, type RelayRecord, shareSlotId } from '../../remote';
import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel } from '../channels';
import { planBroadcastRoutes, reachesViewers } from '../graph/routes';
import type { SoundInput } from '../graph/soundInputs';
import { hearingOf } from '../hearing.fixture';
import { isSilent } from '../model/solo';
import { type GuestGroupState, normalizeGuestGroups } from './guestGroups';
import type { Choices } from './whoHears';

/**
 * The type doubles as the source id unless "more" brings its own, as it does for guests. Without a
 * type, both fields are absent.
 */
const channel = (type?: string, more: Partial<StudioAudioChannel> = {}): StudioAudioChannel => ({
  gain: 75,
  muted: false,
  ...(type && { type, sourceId: type }),
  ...more,
});
/**
 * The id is also the contribution id, and the channel name adds "guest:" to it, so Ben's voice and
 * Ben's bus are both "guest:Ben".
 */
const guest = (id: string, more: Partial<GuestRecord> = {}): RelayRecord =>
  ({
    id,
    contributionId: id,
    audioChannelName: `guest:${id}`,
    sourceType: 'mobile-device',
    admissionStatus: 'approved',
    ...more,
  }) as GuestRecord;

/** Ana and Eva are on stage, and Ana shares a film; Ben and Dan wait backstage. */
const GUESTS = [
  ...['Ana', 'Eva', 'Ben', 'Dan'].map((id) => guest(id)),
  guest('Ana:share', { contributionId: '', slotId: shareSlotId('Ana') }),
  { ...guest('Encoder', { contributionId: '' }), sourceType: 'external-rtmp' } as RelayRecord,
];
/**
 * Its contributor is the "me" that heardBy passes as userId.
 */
const PHONE = guest('Phone', { ownerDevice: true, contributorUserId: 'me' });
/**
 * The two clips have equal records here. Only the audience of their input, set in heardBy, tells
 * them apart.
 */
const CHANNELS: ChannelMap = {
  Mic: channel(),
  Piano: channel('manual-external'),
  DAW: channel('daw-audio'),
  'Computer Sound': channel('system-audio'),
  'Clip on Vero': channel('media-audio'),
  'Clip on Preview': channel('media-audio'),
  'OBS Audio': channel('guest'),
  ...Object.fromEntries(
    ['Ana', 'Eva', 'Ben', 'Dan', 'Ana:share'].map((id) => [`guest:${id}`, channel('guest', { sourceId: id })]),
  ),
  [MASTER_CHANNEL]: channel(),
};

type Keys = { channels: ChannelMap; groups: GuestGroupState; talkback: string | null };
/**
 * Returns copies, because heardBy needs the unpressed keys to find out whether the sound was on
 * air. A channel that is not there yet starts from the defaults.
 */
const press = (keys: Keys, name: string, fields: Partial<StudioAudioChannel>): Keys => {
  const pressed = { ...(keys.channels[name] ?? channel()), ...fields };
  return { ...keys, channels: { ...keys.channels, [name]: pressed } };
};
/**
 * The order matters: the table below pairs its strings with these keys by position. A solo is
 * stored on the master channel as the name of the channel that stays open, so "somebody else",
 * which names none of them, closes every row.
 */
const COLUMNS: Record<string, (keys: Keys, name: string, isOnAir: boolean) => Keys> = {
  usual: (keys) => keys,
  'M on it': (keys, name) => press(keys, name, { muted: true }),
  'S elsewhere': (keys) => press(keys, MASTER_CHANNEL, { solo: 'somebody else' }),
  'S on it': (keys, name) => press(keys, MASTER_CHANNEL, { solo: name }),
  'Talk to Backstage': (keys) => ({ ...keys, talkback: 'backstage' }),
  '“On stage” off air': (keys) => ({ ...keys, groups: { ...keys.groups, onAir: { stage: false } } }),
  'Vero muted': (keys) => press(keys, MASTER_CHANNEL, { muted: true }),
  // The key of a guest is an exception to the rule of their group.
  '“Broadcast” pressed': (keys, name, isOnAir) => ({
    ...press(keys, name, { isOnAir: !isOnAir }),
    groups: { ...keys.groups, exceptions: { [name]: { master: !isOnAir } } },
  }),
};

/** V: viewers. S and B: guests on stage and backstage. H: the headphones. */
const heardBy = (name: string, column: string): string => {
  // The phone joins only for its own row, so the other rows are planned without a second voice of
  // the host.
  const relays = name === 'guest:Phone' ? [...GUESTS, PHONE] : GUESTS;
  const phone = channel('guest', { sourceId: 'Phone', isOwnPhone: true });
  // Ben and Dan are not assigned, and so count as backstage.
  const assigned = { 'guest:Ana': 'stage', 'guest:Eva': 'stage' };
  const start: Keys = {
    channels: { ...CHANNELS, ...(relays.includes(PHONE) && { 'guest:Phone': phone }) },
    groups: normalizeGuestGroups({ assigned }),
    talkback: null,
  };
  const shown = {
    remoteSources: ['Ana:share', 'Encoder'].map((relayId) => ({ relayId, visible: true }) as RemoteSource),
  };
  const audience = () => (name === 'Clip on Preview' ? 'operator' : 'everybody');
  // With an input for this one channel alone, the plan holds a single route, which is why
  // routes[0] is the right one.
  const inputs = new Map([[name, { id: name, audience } as SoundInput]]);
  const planned = (keys: Keys) => {
    const hearing = hearingOf({ ...keys, relays, userId: 'me' });
    const given = {
      hearing,
      relays,
      inputs,
      shown,
      edited: shown,
      isMonitoring: true,
      fadeSeconds: 0,
      debugMode: 'all',
    };
    return { hearing, route: planBroadcastRoutes(given).routes[0] };
  };
  // Taken before the key is pressed: "Broadcast" turns this value round. Ben starts at false, so
  // his key sets the exception master: true and "BH" becomes "VBH". Ana starts at true and goes
  // from "VSBH" to "SBH".
  const isOnAir = reachesViewers(planned(start).route);
  // A sound that viewers do not get has no solo to press, so the table expects this word in place
  // of letters.
  if (column === 'S on it' && !isOnAir) return 'disabled';
  const { hearing, route } = planned(COLUMNS[column]?.(start, name, isOnAir) ?? start);
  const isOpen = !isSilent(hearing.channels, name);
  // One guest of a pair is enough. Ana never hears herself, yet her row has an S because Eva hears
  // her.
  const reaches = (...buses: string[]) => buses.some((bus) => route?.sends.includes(bus));
  // The order of these fields is the order of the letters. A silent master takes away only the V,
  // so "Vero muted" turns "VSBH" into "SBH".
  const facts = {
    V: reaches('master') && isOpen && !isSilent(hearing.channels, MASTER_CHANNEL),
    S: reaches('guest:Ana', 'guest:Eva') && isOpen,
    B: reaches('guest:Ben', 'guest:Dan') && isOpen,
    H: reaches('monitor') && isOpen,
  };
  return Object.entries(facts)
    .flatMap(([who, hears]) => (hears ? who : []))
    .join('');
};

// "Talk to Backstage" narrows only the host's own voice, the Mic and the Phone. Music, clips and
// guests keep their listeners.
test.each([
  ['Mic', 'VSB', '', '', 'VSB', 'B', 'VSB', 'SB', 'SB'],
  ['Piano', 'VSB', '', '', 'VSB', 'VSB', 'VSB', 'SB', 'SB'],
  ['DAW', 'VSB', '', '', 'VSB', 'VSB', 'VSB', 'SB', 'SB'],
  ['Computer Sound', 'VSB', '', '', 'VSB', 'VSB', 'VSB', 'SB', 'SB'],
  ['Clip on Vero', 'VSBH', '', '', 'VSBH', 'VSBH', 'VSBH', 'SBH', 'SBH'],
  ['OBS Audio', 'VSBH', '', '', 'VSBH', 'VSBH', 'VSBH', 'SBH', 'SBH'],
  ['Clip on Preview', 'H', '', '', 'disabled', 'H', 'H', 'H', 'H'],
  ['guest:Ana', 'VSBH', '', '', 'VSBH', 'VSBH', 'SH', 'SBH', 'SBH'],
  ['guest:Ana:share', 'VSBH', '', '', 'VSBH', 'VSBH', 'SH', 'SBH', 'SBH'],
  ['guest:Ben', 'BH', '', '', 'disabled', 'BH', 'BH', 'BH', 'VBH'],
  ['guest:Phone', 'VSBH', '', '', 'VSBH', 'BH', 'SH', 'SBH', 'SBH'],
])('%s is heard by the right people, whatever key is pressed', (name, ...wanted) => {
  const columns = Object.keys(COLUMNS);
  // Each result carries the name of its column, so a failure shows which key went wrong.
  const heard = columns.map((column) => [column, heardBy(name, column)]);
  expect(heard).toEqual(columns.map((column, index) => [column, wanted[index]]));
});

test.each<[who: string, relay: Partial<GuestRecord>]>([
  ['a guest at the door', { admissionStatus: 'pending' }],
  ['somebody in the webinar of another Studio', { webinarRole: 'speaker' }],
])('nobody hears %s, not even the operator', (_who, more) => {
  // Ben is an ordinary guest beside them, which shows that only the other person loses their bus.
  const relays = [guest('Ana', more), guest('Ben')];
  const webinar = { enabled: true, state: 'open' };
  const remoteProduction = { id: 'p', isLeading: false, webinar } as never;
  const channels = { 'guest:Ana': channel('guest', { sourceId: 'Ana' }) };
  const hearing = hearingOf({ channels, relays, remoteProduction });
  // The input stays open although whoHears has dropped its channel. The planner therefore still
  // makes a route, and its empty sends leave out the headphones too.
  const inputs = new Map([['guest:Ana', { id: 'Ana' } as SoundInput]]);
  const canvas = { remoteSources: [] };
  const given = {
    hearing,
    relays,
    inputs,
    shown: canvas,
    edited: canvas,
    isMonitoring: true,
    fadeSeconds: 0,
    debugMode: 'all',
  };
  expect(planBroadcastRoutes(given)).toMatchObject({ routes: [{ sends: [] }], guestBuses: ['guest:Ben'] });
});

// The spotlight does not lift anybody out of the audience: whenever viewers lose the microphone,
// "spotlight" loses it along with "audience". The speaker belongs to the stage and keeps it, also
// during "Talk" to that group.
test.each<[keys: string, press: Partial<Choices>, hears: string[]]>([
  ['usually', {}, ['speaker', 'audience', 'spotlight']],
  ['while Vero is muted', { channels: { [MASTER_CHANNEL]: channel(undefined, { muted: true }) } }, ['speaker']],
  ['while Vero is faded out', { channels: { [MASTER_CHANNEL]: channel(undefined, { gain: 0 }) } }, ['speaker']],
  ['while its “Broadcast” is off', { channels: { Mic: channel(undefined, { isOnAir: false }) } }, ['speaker']],
  ['during “Talk” to the stage', { talkback: 'stage' }, ['speaker']],
])('%s, the microphone of a webinar reaches people who may speak there as it should', (_when, press, hears) => {
  const relays = [
    guest('speaker', { webinarRole: 'speaker' }),
    guest('audience', { webinarRole: 'attendee', webinarMicOpen: true }),
    guest('spotlight', { webinarRole: 'attendee', webinarMicOpen: true, isInSpotlight: true }),
  ];
  const channels = { Mic: channel(), [MASTER_CHANNEL]: channel(), ...press.channels };
  // The merged channels come after the pressed keys. The other way round, a key that only touches
  // the master would remove the Mic from the map.
  const { sends = [] } = hearingOf({ relays, system: 'varbinar', ...press, channels }).channels.Mic ?? {};
  expect(sends.filter((bus) => bus !== 'master')).toEqual(hears.map((id) => `guest:${id}`));
});
