/*
 * Checks `planBroadcastRoutes` on top of real stores for channels, groups and hearing.
 * `studioWith` builds a Studio, a test then changes its relays, channels or groups, and
 * `hearing()` plans the routes from the state at that moment. Each channel's buses are joined to
 * one string, so an expectation reads as a list of listeners: `master` is the broadcast,
 * `guest:ada` what ada hears, `monitor` the operator. An empty string means that nobody hears the
 * channel.
 */
import { expect, test } from 'vitest';
import type { RemoteSource } from '../../composition';
import { type GuestRecord, type RelayRecord, shareSlotId } from '../../remote';
import { createStore, patch } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import type { ChannelMap } from '../channels';
import { createHearing } from '../guests/createHearing';
import { createGuestGroupStore } from '../guests/guestGroupStore';
import { planBroadcastRoutes } from './routes';
import type { SoundInput } from './soundInputs';

const open = { gain: 75, muted: false };
/**
 * Describes an approved guest. `more` is spread last, so a test can override any default, and the
 * cast excuses the fields that are left out.
 */
const phone = (id: string, more: object = {}): GuestRecord =>
  ({
    id,
    name: id,
    contributionId: id,
    sourceType: 'mobile-device',
    status: 'vero',
    stage: 'hidden',
    admissionStatus: 'approved',
    ...more,
  }) as GuestRecord;

/** Lists who hears each channel in a Studio with a microphone and these guests. */
const studioWith = (relays: RelayRecord[], more: ChannelMap = {}) => {
  // The channel `ada Audio` finds its guest by `sourceId`, not by its name. A channel in `more`
  // replaces one of the same name.
  const voices = Object.fromEntries(relays.map(({ id }) => [`${id} Audio`, { ...open, type: 'guest', sourceId: id }]));
  const store = createStore({
    ...createDefaultStudioState(null),
    channels: { Mic: open, ...voices, ...more } as ChannelMap,
  });
  // This storage remembers nothing, so no test sees the groups or exceptions of another.
  const groups = createGuestGroupStore({ getItem: () => null, setItem: () => {} } as unknown as Storage);
  // Created before the relays are patched in, so the guests arrive while the hearing already
  // exists.
  const now = createHearing({ store, channels: createChannelBook(store), groups, userId: 'me' }).hearing;
  patch(store, { relays });
  const hearing = (remoteSources: Partial<RemoteSource>[] = []) => {
    const { channels, relays } = store.getState();
    // These inputs have neither `audience` nor `ofShare`, so the plan rests on the hearing, the
    // relays and the canvas alone.
    const inputs = new Map(Object.keys(channels).map((id) => [id, { id } as SoundInput]));
    // One canvas serves as both `shown` and `edited`. A share that is only in preparation, which
    // the operator alone would hear, therefore does not occur here.
    const canvas = { remoteSources: remoteSources as RemoteSource[] };
    const given = {
      relays,
      inputs,
      shown: canvas,
      edited: canvas,
      isMonitoring: true,
      fadeSeconds: 0,
      debugMode: 'all',
    };
    const { routes, guestBuses } = planBroadcastRoutes({ ...given, hearing: now.getState() });
    return {
      guestBuses,
      ...Object.fromEntries(
        routes.map(({ id, sends, isBeforeFader }) => [
          id,
          `${isBeforeFader ? 'past its mute: ' : ''}${sends.join(' ')}`,
        ]),
      ),
    };
  };
  return { store, groups, hearing };
};

test('a guest who is not admitted has no bus, hears no talkback, and is heard by nobody', () => {
  const { store, groups, hearing } = studioWith([phone('ada'), phone('bo', { admissionStatus: 'pending' })]);
  groups.setTalkback('backstage');
  // `toEqual` on the whole result also proves that there is no bus for bo, which `toMatchObject`
  // would let pass if the list were not named.
  expect(hearing()).toEqual({ guestBuses: ['guest:ada'], Mic: 'guest:ada', 'ada Audio': 'monitor', 'bo Audio': '' });

  patch(store, { relays: [phone('ada'), phone('bo')] });
  // Once approved, bo gets the talkback like ada, and ada hears him.
  expect(hearing()).toMatchObject({ Mic: 'guest:ada guest:bo', 'bo Audio': 'guest:ada monitor' });
});

test('the stage is heard by all; backstage only by the operator', () => {
  // `own` has the user id that was given to `createHearing`. It is never moved to the stage here,
  // yet it is expected on `master` like ada, who is. No guest's channel lists that guest's own
  // bus.
  const { groups, hearing } = studioWith([phone('ada'), phone('bo'), phone('own', { contributorUserId: 'me' })]);
  groups.move('guest:ada', 'stage');
  expect(hearing()).toMatchObject({
    Mic: 'master guest:ada guest:bo guest:own',
    'ada Audio': 'master guest:bo guest:own monitor',
    'bo Audio': 'monitor',
    'own Audio': 'master guest:ada guest:bo monitor',
  });
});

test('a guest with a link for the stage is not on air before the operator lets them in', () => {
  const inviteId = 'i1';
  // Both used the same link, but only ada was let in automatically. The link's group takes effect
  // for bo alone.
  const { groups, hearing } = studioWith([phone('ada', { inviteId, autoApproved: true }), phone('bo', { inviteId })]);
  groups.setLinkDefault(inviteId, 'stage');
  expect(hearing()).toMatchObject({ 'ada Audio': 'monitor', 'bo Audio': 'master guest:ada monitor' });
});

test('a guest who joined without approval is heard once the host brings them on stage in a webinar', () => {
  const ada = phone('ada', { autoApproved: true });
  const { store, groups, hearing } = studioWith([ada]);
  groups.welcome('guest:ada', false);
  expect(hearing()).toMatchObject({ 'ada Audio': 'monitor' });
  // The relay is still auto-approved. The role of speaker in a webinar is what puts the voice on
  // `master`.
  patch(store, { system: 'varbinar', relays: [{ ...ada, webinarRole: 'speaker' }] });
  expect(hearing()).toMatchObject({ 'ada Audio': 'master monitor' });
});

test.each([true, false])('an exception of an earlier show (on air: %s) changes no source when a guest comes', (was) => {
  const { store, groups, hearing } = studioWith([], { Piano: { ...open, type: 'manual-external' } });
  // Piano has no `isOnAir` and counts as on air, while the Mic is explicitly off.
  patch(store, { channels: { ...store.getState().channels, Mic: { ...open, isOnAir: false } } });
  for (const name of ['Piano', 'Mic']) groups.setException(name, 'master', was);
  patch(store, { relays: [phone('ada')] });
  // Both runs expect the same, so the channel's own setting decides and not the exception `was`,
  // which was set before a guest was there.
  expect(hearing()).toMatchObject({ Piano: 'master guest:ada', Mic: 'guest:ada' });
});

test("the sound of a guest's shared screen is heard wherever their voice is, and not by themselves", () => {
  // Without a contribution of its own, the share is tied to ada by its slot. Its channel is passed
  // in by hand, since `studioWith` would call it `ada:share Audio`.
  const more = { contributionId: '', slotId: shareSlotId('ada'), audioChannelName: 'guest:ada:share' };
  const share = phone('ada:share', more);
  const { store, groups, hearing } = studioWith([phone('ada'), phone('bo')], {
    'guest:ada:share': { ...open, type: 'guest', sourceId: 'ada:share' },
  });
  // `patch` replaces the whole list, so ada and bo have to be given again.
  patch(store, { relays: [phone('ada'), share, phone('bo')] });
  groups.move('guest:ada', 'stage');
  // The share needs a visible layer to be heard. It adds no bus to the list, and `guest:ada` is
  // missing from its sends, or ada would hear her own screen.
  expect(hearing([{ relayId: 'ada:share', visible: true }])).toMatchObject({
    guestBuses: ['guest:ada', 'guest:bo'],
    'guest:ada:share': 'master guest:bo monitor',
  });
});

test('a muted operator is heard by the group that they talk to, past the mute and by nobody else', () => {
  const muted = { ...open, muted: true };
  const { groups, hearing } = studioWith([phone('ada')], { Mic: muted, Guitar: { ...muted, type: 'manual-external' } });
  // A mute does not shorten the list of buses. It acts later, at the fader.
  expect(hearing()).toMatchObject({ Mic: 'master guest:ada' });
  groups.setTalkback('backstage');
  // Talkback takes the Mic off `master` and picks it up before the fader. The guitar is just as
  // muted but gets no such bypass, which only the microphone channel can have.
  expect(hearing()).toMatchObject({ Mic: 'past its mute: guest:ada', Guitar: 'master guest:ada' });
});

test("a guest's exception overrides their group's, which overrides the rule", () => {
  const { groups, hearing } = studioWith([phone('ada'), phone('bo')]);
  groups.setHearsSource('backstage', 'Mic', false);
  expect(hearing()).toMatchObject({ Mic: 'master' });
  groups.setException('Mic', 'group:backstage', true);
  groups.setException('Mic', 'guest:bo', false);
  // The group's exception lets ada hear the Mic, and bo's own exception takes it from him again.
  expect(hearing()).toMatchObject({ Mic: 'master guest:ada' });
  // The plain switch of the group must also win over the exception that the group was given above,
  // so ada loses the Mic.
  groups.setHearsSource('backstage', 'Mic', false);
  expect(hearing()).toMatchObject({ Mic: 'master' });
});

test('an encoder is heard by all while Vero shows it, belongs to no group, and hears nobody', () => {
  const encoder = phone('obs', { sourceType: 'external-rtmp', contributionId: '' });
  const channel = { ...open, type: 'guest', sourceId: 'obs' };
  const { store, hearing } = studioWith([phone('ada')], { 'OBS Audio': channel });
  patch(store, { relays: [encoder, phone('ada')] });
  // With its layer hidden, the encoder is held back even from the operator's monitor.
  expect(hearing([{ relayId: 'obs', visible: false }])).toMatchObject({ guestBuses: ['guest:ada'], 'OBS Audio': '' });
  expect(hearing([{ relayId: 'obs', visible: true }])).toMatchObject({ 'OBS Audio': 'master guest:ada monitor' });
});
