/*
 * Plays through guests who leave, lose their line or join again, against a test production whose
 * service is the world object. A test changes the contributions there, lets the fake clock run so
 * that the studio takes notice, and then reads layers, channels and groups. The point throughout
 * is which connection inherits what another one had: the same person back again gets it, while a
 * second device keeps what is its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ContributionRecord } from '../../../../bridge/guests/production';
import { effectOfApproval } from '../notices/JoinRequest';
import { createTestProduction } from '../production.fixture';

// The limits of 5 and 60 seconds are measured with Date.now(), which the fake timers move as well.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
/**
 * The async form also lets promises settle between timers. The default of 10 ms is far below those
 * limits, so it does not decide a case.
 */
const pass = (milliseconds = 10) => vi.advanceTimersByTimeAsync(milliseconds);

/** Ana is on air at half volume, in a place and a group of her own. */
const openShow = async () => {
  const studio = createTestProduction();
  const { store, world, guests, groups } = studio;
  const come = async (id: string, fields: Partial<ContributionRecord> = {}) => {
    studio.arrive(id, { userId: 'u-ana', label: 'Ana', ...fields });
    await pass();
    // Someone who comes in already approved skips this step, which is how a link without approval
    // is played.
    if (studio.relay(id)?.admissionStatus === 'pending')
      await guests.actions.setGuestAdmission(`production:${id}`, 'approved');
    await pass();
  };
  // Drops the contribution altogether, as when the service has missed the connection. A guest who
  // hangs up is played differently, with a status and a reason.
  const lose = async (id: string) => {
    world.contributions = world.contributions.filter((one) => one.id !== id);
    world.changed('people');
    await pass();
  };
  await pass();
  await come('first');
  // The group, the gain of 37 and the x of 77 serve as marks: a test that finds them on another
  // connection knows that they were handed on.
  groups.set('guest:first', 'experts');
  store.update(({ channels, remoteSources, ...state }) => ({
    ...state,
    channels: { ...channels, 'guest:first': { ...channels['guest:first'], gain: 37, muted: false } },
    remoteSources: remoteSources.map((layer) => ({ ...layer, x: 77 })),
  }));
  studio.take();
  const shown = () => store.getState().remoteSources.filter(({ visible }) => visible);
  return { ...studio, come, lose, shown };
};

// In the last row both connections are listed for about 20 seconds. That is within the 60 in which
// a new one still counts as a return.
test.each<[string, Partial<ContributionRecord>, { isNoticedLate?: boolean }]>([
  ['is approved again', {}, {}],
  ['has a link without approval', { admissionStatus: 'approved', autoApproved: true }, {}],
  ['is back before the service has missed her', {}, { isNoticedLate: true }],
])('a guest who comes back with a new contribution and %s is there once, as before', async (_how, fields, given) => {
  const { come, lose, shown, store, groups, vero } = await openShow();
  if (!given.isNoticedLate) await lose('first');
  await come('second', fields);
  if (given.isNoticedLate) {
    await pass(20_000);
    await lose('first');
  }
  // A single entry shows that the old layer was given to the new relay and not left beside it.
  expect(shown()).toMatchObject([{ relayId: 'production:second', x: 77 }]);
  expect(store.getState().channels['guest:second']?.gain).toBe(37);
  expect(groups.get('guest:second')).toBe('experts');
  expect(vero.getState().composition.remoteSources).toEqual([]);
});

// Hiding and muting concern the picture that stood still. As the new one is visible, its own layer
// wins over the hidden one, and its channel takes the old gain of 37 but keeps its own mute.
test('a guest stays on air whose old picture was hidden and muted before the service missed it', async () => {
  const { come, lose, shown, store, guests } = await openShow();
  await come('second');
  const [old] = shown();
  await guests.actions.toggleRemoteSource(old?.id ?? '');
  await guests.actions.setRemoteContributionAudioMuted('production:first', true);
  await pass(10_000);
  await lose('first');
  expect(shown().map(({ relayId }) => relayId)).toEqual(['production:second']);
  expect(store.getState().channels['guest:second']).toMatchObject({ gain: 37, muted: false });
});

// The old layer is still visible when it passes to the new relay, so the return has to carry the
// fact that she was taken out, or she would be back in the picture.
test('whom the operator has taken out since she joined again stays out when the old connection is missed', async () => {
  const { come, lose, shown, guests } = await openShow();
  await come('second');
  await guests.actions.setRelayStage('production:second', 'hidden');
  await pass(10_000);
  await lose('first');
  expect(shown()).toEqual([]);
});

// The mute sits on the channel in the Studio, not on the new relay, whose own flag stays false.
test.each([
  { old: 'is listed beside her', isNoticedLate: true },
  { old: 'has been missed', isNoticedLate: false },
])('a muted guest who joins again stays muted until a press, while the old connection $old', async (given) => {
  const { guests, lose, arrive, store, relay } = await openShow();
  await guests.actions.setRemoteContributionAudioMuted('production:first', true);
  if (!given.isNoticedLate) await lose('first');
  arrive('second', { userId: 'u-ana', label: 'Ana' });
  await pass();
  expect(effectOfApproval(store.getState(), 'production:second', true)).toContain('they come in muted');
  await guests.actions.setGuestAdmission('production:second', 'approved');
  await pass(20_000);
  const isMuted = () => store.getState().channels['guest:second']?.muted;
  expect([relay('second')?.remoteAudioMuted, isMuted()]).toEqual([false, true]);
  await guests.actions.setRemoteContributionAudioMuted('production:second', false);
  // When the old connection goes late, its mute must not undo the press that came after it.
  await lose('first');
  expect(isMuted()).toBe(false);
});

// One device that is heard is enough: the mute of the side camera is not taken for the person's.
test('whoever is heard on one device and muted on another is heard when they join again', async () => {
  const { come, guests, store } = await openShow();
  await come('side-camera');
  await guests.actions.setRemoteContributionAudioMuted('production:side-camera', true);
  await come('second', { admissionStatus: 'approved', autoApproved: true });
  expect(store.getState().channels['guest:second']?.muted).toBe(false);
});

// The link tells the phones of one account apart: the mute passes to a phone that came by the same
// link, and not to one with another.
test.each([
  { link: 'the link of the first', inviteId: 'i1', isMuted: true },
  { link: 'a link of its own', inviteId: 'i2', isMuted: false },
])('the first phone of an account is muted: one more that joins by $link is muted: $isMuted', async (given) => {
  const { come, guests, store } = await openShow();
  await come('phone', { userId: 'u-host', inviteId: 'i1' });
  await guests.actions.setRemoteContributionAudioMuted('production:phone', true);
  await come('second', { userId: 'u-host', inviteId: given.inviteId });
  expect(store.getState().channels['guest:second']?.muted).toBe(given.isMuted);
});

// All three are listed before the clock first moves, so none of them joins after another, and the
// one mute stays where it is.
test('a Studio that finds both devices of an account there mutes neither for the other', async () => {
  const { arrive, store } = createTestProduction();
  for (const [id, remoteAudioMuted] of [
    ['camera', false],
    ['side-camera', true],
    ['third-camera', false],
  ] as const)
    arrive(id, { userId: 'u-ana', label: 'Ana', admissionStatus: 'approved', remoteAudioMuted });
  await pass();
  const { channels } = store.getState();
  expect([channels['guest:camera']?.muted, channels['guest:third-camera']?.muted]).toEqual([false, false]);
});

// The number says how long the first connection went on reporting after the second came. At 20
// seconds it is past the limit of 5, so it is another device and both stay. At 2 seconds before,
// it is the same laptop, and the new connection takes over.
test.each([
  { device: 'a phone that came while the laptop was still there', sentForMs: 20_000, shown: ['first', 'second'] },
  { device: 'the same laptop', sentForMs: -2000, shown: ['second'] },
  {
    device: 'the same laptop, of which the service notes no sign yet,',
    sentForMs: -2000,
    shown: ['second'],
    isQuiet: true,
  },
])('the line of a laptop is missed late: $device keeps what is its own', async ({ sentForMs, isQuiet, ...given }) => {
  const { world, come, shown } = await openShow();
  const cameAt = Date.now();
  // The clock of the service is wrong.
  const sign = (at: number) => new Date(at - 3_600_000).toISOString();
  await come('second');
  await pass(30_000);
  const last = { first: cameAt + sentForMs, second: Date.now() };
  world.contributions = world.contributions.map((one) => ({
    ...one,
    status: one.id === 'first' ? 'disconnected' : 'vero',
    ...(!(isQuiet && one.id === 'second') && { lastSeenAt: sign(last[one.id as keyof typeof last]) }),
  }));
  world.changed('people');
  await pass();
  expect(shown().map(({ relayId }) => relayId)).toEqual(given.shown.map((id) => `production:${id}`));
});

// After 70 seconds the phone is past the 60 in which it could be a return, so it does not take
// over from the first, whose picture stays in its place.
test('the second device of an account is a guest of its own, also when the first loses its line later', async () => {
  const { come, lose, shown } = await openShow();
  await come('phone');
  expect(shown()).toHaveLength(2);
  await pass(70_000);
  await lose('first');
  expect(shown().map(({ relayId }) => relayId)).toEqual(['production:first', 'production:phone']);
});

/** The host's phone at the desk is muted against echo, and the one in the hall is heard. */
test.each([
  { event: 'leave in the break, and come back in the same order', before: ['desk', 'hall'], after: ['desk', 'hall'] },
  { event: 'leave in the break, and come back in the other order', before: ['desk', 'hall'], after: ['hall', 'desk'] },
  { event: 'are one that has lost its line, and one that is new', before: ['desk'], after: ['hall', 'desk'] },
])('two phones of one account, each with its own link, $event: none gets what the other had', async (given) => {
  const { come, lose, guests, store } = await openShow();
  // Same account, but a link for each phone, which is what tells desk and hall apart when the
  // order changes.
  const join = (phone: string, id: string) => come(id, { userId: 'u-host', inviteId: `link-${phone}`, label: phone });
  for (const phone of given.before) await join(phone, phone);
  await guests.actions.setRemoteContributionAudioMuted('production:desk', true);
  const placeOf = (id: string) => store.getState().remoteSources.find(({ relayId }) => relayId === `production:${id}`);
  const places = given.before.map((phone) => placeOf(phone)?.x);
  for (const phone of given.before) await lose(phone);
  await pass(30_000);
  for (const phone of given.after) await join(phone, `${phone}-2`);
  // Runs well past the 60 seconds, so that a late exchange between the two would show as well.
  await pass(120_000);
  expect(given.before.map((phone) => placeOf(`${phone}-2`)?.x)).toEqual(places);
  const { channels } = store.getState();
  expect([channels['guest:desk-2']?.muted, channels['guest:hall-2']?.muted]).toEqual([true, false]);
});

test('the picture of a guest who has hung up goes at once, and their place waits for them', async () => {
  const { world, store, come, relay, shown } = await openShow();
  // Leaving on purpose is not a lost line: the guest is not kept among the absent, and the layer
  // goes out of sight at once.
  world.contributions = world.contributions.map((one) => ({ ...one, status: 'disconnected', endedReason: 'left' }));
  world.changed('people');
  await pass();
  expect([relay('first'), store.getState().absentGuests]).toEqual([undefined, []]);
  await pass(120_000);
  expect(shown()).toEqual([]);
  world.contributions = [];
  await come('first');
  expect(shown()).toMatchObject([{ x: 77 }]);
});

// She returns by i2 and is still on stage, because the group of her first link was kept. The
// newcomer uses i1, which leads to the stage, but lands backstage while Vero is muted.
test('an interpreter who comes back while Vero is muted is in the group of her link, and a newcomer is backstage', async () => {
  const { world, store, come, lose, groups } = await openShow();
  world.landing.set('i1', 'stage');
  await come('interpreter', { inviteId: 'i1', userId: 'u-eva' });
  await lose('interpreter');
  store.update(({ channels, ...state }) => ({
    ...state,
    channels: { ...channels, Master: { gain: 75, muted: true } },
  }));
  await pass(120_000);
  await come('interpreter', { inviteId: 'i2', userId: 'u-eva' });
  await come('newcomer', { inviteId: 'i1', userId: 'u-cem' });
  expect([groups.get('guest:interpreter'), groups.get('guest:newcomer')]).toEqual(['stage', 'backstage']);
});

// The count includes Ana, who is in the picture throughout: 1 means that the interpreter stays a
// voice, and 2 that she is seen as well.
test.each([
  { was: 'only heard for an hour', insideMs: 3_600_000, seen: 1 },
  { was: 'there for a moment without her camera', insideMs: 20_000, seen: 2 },
])('who was $was comes back with a camera: $seen in the picture', async ({ insideMs, seen }) => {
  const { come, lose, shown } = await openShow();
  await come('interpreter', { userId: 'u-eva', videoMuted: true });
  await pass(insideMs);
  await lose('interpreter');
  await come('interpreter', { userId: 'u-eva', videoMuted: false });
  expect(shown()).toHaveLength(seen);
});
