/*
 * Runs the room, the people actions and the talking detection together on one Studio store and a
 * simulated guest service. Each test opens a webinar with `openWebinar`, acts as the host or
 * changes the service's data, lets the fake clock run, and then checks the store and how often the
 * service was called. `world` is the service's side: its `failing` map makes a named call fail,
 * and its `held` map keeps the answers of a call back until the test releases them. Timers stand
 * still between steps, so work that was not awaited needs `settle` before its result can be
 * checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlannedWebinar } from '../../bridge/guests/production';
import { patch } from '../store';
import { createTestProduction } from './guests/production.fixture';
import type { StudioSystem } from './runtime';
import { withSystem } from './systems';
import { groupParticipants } from './webinar/people/participants';
import { createPeopleActions } from './webinar/people/peopleActions';
import { createRoom, endsByLeaving } from './webinar/room/createRoom';
import { createWebinarSettings } from './webinar/settings';
import { followTalking } from './webinar/talking/followTalking';

// With a fixed clock, stamps made from `Date.now()` move only as far as a test advances the time.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-05-02T14:10:00') }));
afterEach(() => void vi.useRealTimers());

/**
 * Lets pending promises and very short timers finish, yet stays far below the waits of seconds
 * that some tests advance on purpose.
 */
const settle = () => vi.advanceTimersByTimeAsync(10);
const noStorage = { getItem: () => null, setItem: () => {} };

/** A Studio with its webinar open on the canvas. This test is not in an area, because it uses the insides of several. */
const openWebinar = async () => {
  // Everything a test gets shares this one production and store, so what an action changes can be
  // read through any of the helpers.
  const studio = createTestProduction();
  const { store, guests, world } = studio;
  // Switches without any condition and reports success. If a switch is refused in a test, the
  // refusal comes from the room.
  const switchSystem = (system: StudioSystem) => {
    store.update((state) => withSystem(state, system));
    return true;
  };
  switchSystem('varbinar');
  await settle();
  // Plans that the room has already read. `findPlan` and `nearestPlan` look here, so a plan in
  // `unread` is unknown until `readPlans` has run.
  const due: PlannedWebinar[] = [];
  /** Scheduled on another computer, or while this Studio was offline. */
  const unread: PlannedWebinar[] = [];
  const room = createRoom({
    store,
    guests,
    switchSystem,
    // `splice(0)` empties `unread` while copying it, so reading twice does not list a plan twice.
    readPlans: async () => void due.push(...unread.splice(0)),
    findPlan: (productionId) => due.find(({ production }) => production.id === productionId),
    // Takes the first plan without comparing times; any plan that was read counts as near.
    nearestPlan: () => due[0],
    settings: createWebinarSettings(noStorage, ''),
    // Cancelling fails in every test, which is what the test about refused decisions relies on.
    cancelPlan: async () => {
      throw new Error('The service is away.');
    },
    notices: { showNoticeModal: (notice) => patch(store, { noticeModal: notice }) },
  });
  return {
    ...studio,
    room,
    switchSystem,
    unread,
    people: createPeopleActions({ store, guests }),
    link: () => room.linkOf(store.getState()),
    system: () => store.getState().system,
    // Adds an approved, muted attendee unless `fields` says otherwise. An explicit `webinarRole:
    // undefined` overrides the default and makes a guest of the Studio's own show.
    comeIn: async (id: string, fields = {}) => {
      studio.arrive(id, { admissionStatus: 'approved', webinarRole: 'attendee', status: 'muted', ...fields });
      await settle();
    },
    layers: () => store.getState().remoteSources.map(({ name, visible }) => `${name} ${visible ? 'shown' : 'hidden'}`),
    /** Changes a guest in the list of the service. */
    change: async (id: string, fields: object) => {
      // Replaces the entry instead of changing it, then announces the change, as the Studio would
      // not hear of it otherwise.
      world.contributions = world.contributions.map((one) => (one.id === id ? { ...one, ...fields } : one));
      world.changed('people');
      await settle();
    },
  };
};

test('several requests for the link open one room with one link, and a guest invite does not replace it', async () => {
  const { room, link, countOf, store, guests } = await openWebinar();
  // The `catch` is attached at once, so the missing clipboard gives a value to compare and not an
  // unhandled rejection.
  const copied = [room.actions.copyInvite(), room.actions.copyInvite()].map((one) => one.catch(() => 'not copied'));
  await settle();
  expect([countOf('configureWebinar'), countOf('createInvite'), link()]).toEqual([1, 1, 'https://a.test/i1']);
  // The test has no clipboard.
  expect(await Promise.all(copied)).toEqual(['not copied', 'not copied']);
  // The second invite takes over `remoteInvite` as `i2`, while the room's link must still be the
  // first one.
  await guests.actions.createRemoteCameraSlot({ role: 'manager' });
  expect([link(), store.getState().remoteInvite?.id]).toEqual(['https://a.test/i1', 'i2']);
});

// The host changes all three rules in the first room. In the next room two are back at their start
// values, but "join muted" is kept.
test('the next room has a new link, its waiting room is on, and the meeting mode is off', async () => {
  const { room, people, link, switchSystem, store } = await openWebinar();
  const rules = () => {
    const { everyoneOnStage, waitingRoom, joinMuted } = store.getState().remoteProduction?.webinar ?? {};
    return { everyoneOnStage, waitingRoom, joinMuted };
  };
  // Copying opens the room before it fails for lack of a clipboard, so the rejection can be
  // dropped.
  const copy = () => room.actions.copyInvite().catch(() => {});
  await copy();
  await people.setMeetingMode(true);
  await room.actions.setEntry('waitingRoom', false);
  await room.actions.setEntry('joinMuted', true);
  expect(rules()).toEqual({ everyoneOnStage: true, waitingRoom: false, joinMuted: true });
  room.actions.requestLeave();
  await room.actions.answerQuestion();
  expect(link()).toBe('');
  switchSystem('varbinar');
  await copy();
  await settle();
  expect(link()).toBe('https://a.test/i2');
  expect(rules()).toEqual({ everyoneOnStage: false, waitingRoom: true, joinMuted: true });
});

// The number is how many times the production is ended. A missing guest or the host's own device
// gives 0, and a real guest gives 1.
test.each([
  ['leaves the link of a webinar alone that is closed for a break', undefined, 0],
  ["leaves it alone while the host's own phone is connected, too", { ownerDevice: true }, 0],
  ["also ends a closed webinar's link if a guest of the Studio is there, as its question says", {}, 1],
])('END VERO %s', async (_what, guest, ended) => {
  // The room is closed with its link kept before the broadcast ends, so an `end` that is counted
  // can only come from `endWithBroadcast`.
  const { room, guests, comeIn, countOf } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  room.actions.requestEnd();
  await room.actions.answerQuestion('close');
  if (guest) await comeIn('ana', { webinarRole: undefined, ...guest });
  await guests.endWithBroadcast();
  expect(countOf('end')).toBe(ended);
});

test('a room that opens after the host has left is closed again', async () => {
  const { room, world, system, store, countOf } = await openWebinar();
  // Collects one release function for each held `configureWebinar` call.
  const held: (() => void)[] = [];
  world.held.set('configureWebinar', held);
  // Not awaited: the answer is held, so waiting for it here would never finish.
  void room.actions.copyInvite();
  await settle();
  room.actions.requestLeave();
  // Holding stops before the late answer is released. Otherwise the call that closes the room
  // again would be held as well.
  world.held.clear();
  for (const arrives of held) arrives();
  await settle();
  expect([system(), store.getState().remoteProduction?.webinar?.state, countOf('createInvite')]).toEqual([
    'studio',
    'closed',
    0,
  ]);
});

// Goes through the places where a refusal can show up: in the open question, in a notice if the
// question is gone, and as a rejection for the caller of `setEntry`.
test('if the service refuses a decision, the room stays as it is, and the question shows the reason', async () => {
  const { room, world, system, comeIn, store } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  await comeIn('ana');
  // After a refusal the question is still there and `answering` is null again, so the host can try
  // once more.
  for (const ask of [room.actions.requestEnd, room.actions.requestLeave]) {
    world.failing.set('end', 'The service is away.');
    ask();
    await room.actions.answerQuestion();
    expect(room.store.getState()).toMatchObject({ error: 'The service is away.', question: {}, answering: null });
    expect([system(), store.getState().remoteProduction?.webinar?.state]).toEqual(['varbinar', 'open']);
  }
  // The question is dropped while its answer is under way. The error then has no question to
  // appear in and must arrive as a notice.
  room.actions.requestEnd();
  const answered = room.actions.answerQuestion();
  room.actions.dropQuestion();
  await answered;
  expect(store.getState().noticeModal).toMatchObject({ text: 'The service is away.' });

  room.actions.requestCancel({ production: { id: 'x' }, link: null });
  await room.actions.answerQuestion();
  expect(room.store.getState()).toMatchObject({ error: 'The service is away.', question: { about: 'cancel' } });

  world.failing.set('configureWebinar', 'Not now.');
  // The rule in the store must keep its old value, since the service did not accept the change.
  await expect(room.actions.setEntry('waitingRoom', false)).rejects.toThrow('Not now.');
  expect(store.getState().remoteProduction?.webinar?.waitingRoom).toBe(true);

  // Once the service works, the same decision goes through, and no relay of a guest is left
  // behind.
  world.failing.clear();
  room.actions.requestLeave();
  await room.actions.answerQuestion();
  expect([system(), store.getState().relays.filter(({ contributionId }) => contributionId)]).toEqual(['studio', []]);
});

// "yes" ends the links for people of the webinar, also for somebody who still waits at the door.
// "close" keeps them, and a guest without a webinar role is not sent away even with "yes".
test.each([
  { inside: 'the audience', role: 'attendee', status: 'approved', answer: 'yes', ends: true },
  { inside: 'somebody at the door', role: 'attendee', status: 'pending', answer: 'yes', ends: true },
  { inside: 'the audience', role: 'attendee', status: 'approved', answer: 'close', ends: false },
  { inside: 'a guest on the stage', role: 'speaker', status: 'approved', answer: 'close', ends: false },
  { inside: "a guest of the Studio's own show", role: undefined, status: 'approved', answer: 'yes', ends: false },
] as const)('with $inside, the host leaves ($answer), and the links end: $ends', async (given) => {
  const { room, store, comeIn, countOf, world, system } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  await comeIn('ana', { webinarRole: given.role, admissionStatus: given.status });
  // The question's promise and the later effect must match: a role of any kind makes leaving an
  // end, no role does not.
  expect(endsByLeaving(store.getState())).toBe(given.role !== undefined);
  room.actions.requestLeave();
  await room.actions.answerQuestion(given.answer);
  expect([system(), countOf('end'), world.webinar?.state]).toEqual([
    'studio',
    given.ends ? 1 : 0,
    given.ends ? undefined : 'closed',
  ]);
});

// Closing without leaving puts the service back to `rehearsal` and keeps the host in the webinar,
// whereas leaving with "close" gives `closed`.
test('between two groups, the host closes the room and keeps its link', async () => {
  const { room, comeIn, countOf, world, system } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  await comeIn('ana');
  room.actions.requestEnd();
  await room.actions.answerQuestion('close');
  expect([system(), countOf('end'), world.webinar?.state]).toEqual(['varbinar', 0, 'rehearsal']);
});

// Two protections for an open room: the end of a broadcast does not end it, and opening another
// webinar gives a notice while production `p1` stays in place.
test('a room stays open after a broadcast, and no second one opens beside it', async () => {
  const { room, guests, store, countOf } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  await guests.endWithBroadcast();
  expect(countOf('end')).toBe(0);
  await room.actions.openPlanned({ production: { id: 'other' }, link: null });
  expect(store.getState()).toMatchObject({
    noticeModal: { title: 'A webinar is running' },
    remoteProduction: { id: 'p1' },
  });
});

// Declining and dropping differ. Declining the offer still opens a new room, while dropping the
// question gives up the request and opens none.
test.each([
  { answer: 'answerQuestion', opened: 'the planned one', isPlanned: true, rooms: 1 },
  { answer: 'declineQuestion', opened: 'a new one', isPlanned: false, rooms: 1 },
  { answer: 'dropQuestion', opened: 'none', isPlanned: false, rooms: 0 },
] as const)('near the time of a planned webinar its link is offered first; $answer opens $opened', async (given) => {
  const { room, world, unread, countOf } = await openWebinar();
  unread.push({ production: { id: 'planned', title: 'Harbour talk' }, link: null });
  void room.actions.copyInvite().catch(() => {});
  await settle();
  // The offer must come before any room is configured, or the host would have a second room beside
  // the planned one.
  expect([room.store.getState().question?.about, countOf('configureWebinar')]).toEqual(['instead', 0]);
  await room.actions[given.answer]();
  await settle();
  expect(room.store.getState()).toMatchObject({ question: null, answering: null });
  expect(countOf('configureWebinar')).toBe(given.rooms);
  // Both kinds of room count as one `configureWebinar` call, so the log has to tell the planned
  // one from the new one.
  expect(world.log.some((line) => line.includes('opened the scheduled webinar'))).toBe(given.isPlanned);
});

// Following the link changes nothing by itself. The switch to the webinar and the opening both
// wait for the answer.
test('the host is asked before the link of their own webinar opens it', async () => {
  const { room, countOf, switchSystem, system } = await openWebinar();
  switchSystem('studio');
  room.actions.requestOpen({ production: { id: 'planned' }, link: null });
  await settle();
  expect([system(), countOf('configureWebinar')]).toEqual(['studio', 0]);
  await room.actions.answerQuestion();
  expect([system(), countOf('configureWebinar')]).toEqual(['varbinar', 1]);
});

test('before a planned webinar opens, the host is asked to send the present guests home', async () => {
  const { room, comeIn, countOf } = await openWebinar();
  // Ana belongs to the Studio's own show, so she is present before the planned webinar opens and
  // would otherwise end up in it.
  await comeIn('ana', { webinarRole: undefined });
  await room.actions.openPlanned({ production: { id: 'planned' }, link: null });
  expect(room.store.getState().question?.about).toBe('clear');
  expect(countOf('end')).toBe(0);
  await room.actions.answerQuestion();
  // One answer does both steps: it ends the present production and then opens the planned webinar.
  expect([countOf('end'), countOf('configureWebinar')]).toEqual([1, 1]);
});

// A webinar scheduled an hour ahead must survive leaving. Its production is not ended but goes
// back to `rehearsal`, and the Studio moves on to another production, `p2`.
test('after a rehearsal the guests are sent home, and the planned webinar stays', async () => {
  const { room, store, comeIn, countOf, world, system } = await openWebinar();
  // When the room closes, the service sends everybody home.
  world.webinar = { scheduledFor: new Date(Date.now() + 3_600_000).toISOString() } as typeof world.webinar;
  await room.actions.copyInvite().catch(() => {});
  await comeIn('ana');
  room.actions.requestLeave();
  await room.actions.answerQuestion();
  expect([system(), countOf('end'), world.webinar?.state, store.getState().remoteProduction?.id]).toEqual([
    'studio',
    0,
    'rehearsal',
    'p2',
  ]);
});

// Here another Studio leads the open webinar. Leaving must ask nothing and send nothing, because
// closing the room would take it away from the one that runs it.
test('a Studio that looks in on the webinar of another one goes back, and closes nothing', async () => {
  const { room, store, world, system, countOf, guests } = await openWebinar();
  world.webinar = { enabled: true, state: 'open' };
  world.isLeading = false;
  // Brings the changed state of the service into the store; until then the Studio does not know of
  // the other one.
  await guests.actions.refreshMediaRelays();
  room.actions.requestLeave();
  await settle();
  expect([system(), room.store.getState().question, countOf('configureWebinar')]).toEqual(['studio', null, 0]);
  expect(store.getState().remoteProduction?.webinar?.state).toBe('open');
});

// The room is closed already but its time is still to come, so the broadcast's end must leave the
// production alone. Leaving needs no answer here and leads to `p2`.
test('after the service has closed a rehearsal, the way back leads to the usual production, and END VERO does not end the webinar', async () => {
  const { room, store, world, countOf, guests } = await openWebinar();
  world.webinar = { enabled: false, state: 'closed', scheduledFor: new Date(Date.now() + 3_600_000).toISOString() };
  await guests.actions.refreshMediaRelays();
  await guests.endWithBroadcast();
  expect(countOf('end')).toBe(0);
  room.actions.requestLeave();
  await settle();
  expect(store.getState().remoteProduction?.id).toBe('p2');
});

test('while the service is silent, the host can leave, and the room is closed as soon as it answers', async () => {
  const { room, world, system, store } = await openWebinar();
  await room.actions.copyInvite().catch(() => {});
  world.failing.set('configureWebinar', 'No answer.');
  room.actions.requestLeave();
  await room.actions.answerQuestion();
  expect([room.store.getState().error, system()]).toEqual(['No answer.', 'varbinar']);
  // Leaves without the service's agreement. The host is back in the Studio at once, while the room
  // stays open in the store.
  room.actions.leaveAnyway();
  await vi.advanceTimersByTimeAsync(5000);
  expect([system(), store.getState().remoteProduction?.webinar?.state]).toEqual(['studio', 'open']);
  world.failing.clear();
  // Nobody acts in these ten seconds, so the room can only be closed by an attempt that the Studio
  // repeats by itself.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(store.getState().remoteProduction?.webinar?.state).toBe('closed');
});

test('a planned webinar opens again after its rehearsal, also if the list on the screen is older', async () => {
  const { room, unread, countOf } = await openWebinar();
  const planned = (state: 'open' | 'rehearsal'): PlannedWebinar => ({
    production: { id: 'planned', webinar: { enabled: true, state } },
    link: null,
  });
  // The press comes from a list that still says `open`, but the service already says `rehearsal`.
  // The room has to read the plans again and trust the newer state.
  unread.push(planned('rehearsal'));
  await room.actions.openPlanned(planned('open'));
  expect(countOf('configureWebinar')).toBe(1);
});

test('a planned webinar shows that it is opening as soon as the host has pressed, also with a slow service', async () => {
  const { room } = await openWebinar();
  const opened = room.actions.openPlanned({ production: { id: 'planned' }, link: null });
  // Checked before anything is awaited, so the flag has to be set synchronously in `openPlanned`.
  expect(room.store.getState().isOpening).toBe(true);
  await opened;
  expect(room.store.getState().isOpening).toBe(false);
});

test.each(['before', 'after'])(
  'a recording that was started just %s the host has opened the link of a webinar keeps it closed, and Studio says why',
  async (when) => {
    const { room, store, countOf } = await openWebinar();
    // The recording forbids switching systems, so the Studio must first be outside the webinar for
    // the rule to matter.
    store.update((state) => withSystem(state, 'studio'));
    if (when === 'before') patch(store, { isRecordingLocal: true });
    const opened = room.actions.openPlanned({ production: { id: 'planned' }, link: null });
    // In the "after" case this is the first time the flag is set, while `openPlanned` is already
    // running. A check at its start alone would miss it and open the room.
    patch(store, { isRecordingLocal: true });
    await opened;
    expect([store.getState().noticeModal?.text, countOf('configureWebinar')]).toEqual([
      'Stop the recording before switching.',
      0,
    ]);
  },
);

// Ana and Dee have their parts before the meeting, so they keep them. Cy becomes a cohost by the
// host's decision during the meeting and keeps that, too. Ben was raised by the meeting alone and
// goes back.
test('after a meeting, whoever was on stage before stays there, and the others go back to the audience', async () => {
  const { people, comeIn, change, relay } = await openWebinar();
  for (const [name, webinarRole] of Object.entries({ ana: 'speaker', ben: 'attendee', cy: 'attendee', dee: 'cohost' }))
    await comeIn(name, { webinarRole, status: 'vero' });
  await people.setMeetingMode(true);
  for (const name of ['ben', 'cy']) await change(name, { webinarRole: 'speaker' });
  // Eve arrives during the meeting and still waits at the door, so she has no earlier place on
  // stage to return to.
  await comeIn('eve', { webinarRole: 'speaker', admissionStatus: 'pending' });
  people.makeCohost('production:cy');
  await settle();
  await people.setMeetingMode(false);
  await settle();
  const parts = ['ana', 'ben', 'cy', 'dee', 'eve'].map((name) => relay(name)?.webinarRole);
  expect(parts).toEqual(['speaker', 'attendee', 'cohost', 'cohost', 'attendee']);
  // Ben is muted on his way back to the audience; Eve, who was not let in, is not.
  expect([relay('ben')?.remoteAudioMuted, relay('eve')?.remoteAudioMuted]).toEqual([true, false]);
  // Only people on stage can be heard now, and they stay on.
  expect(await people.muteAll()).toBe(false);
});

// The question depends on whether the room is open: the same plan gives "cancel" before
// `copyInvite` and "end" after it. Another webinar gives "cancel" even while this one is open.
test('"Cancel" on the webinar that is open here asks whether to end it for everybody', async () => {
  const { room, store } = await openWebinar();
  const plan = { production: { id: 'p1' }, link: null };
  room.actions.requestCancel(plan);
  expect(room.store.getState().question?.about).toBe('cancel');
  await room.actions.copyInvite().catch(() => {});
  room.actions.requestCancel(plan);
  expect(room.store.getState().question?.about).toBe('end');
  room.actions.requestCancel({ production: { id: 'next week' }, link: null });
  expect([store.getState().remoteProduction?.id, room.store.getState().question?.about]).toEqual(['p1', 'cancel']);
});

test('people come on stage once, and stay hidden if the operator hides them', async () => {
  const { people, layers, comeIn, change, guests, relay } = await openWebinar();
  await comeIn('ana');
  expect(layers()).toEqual([]);
  people.bringOnStage('production:ana');
  await settle();
  expect(layers()).toEqual(['ana shown']);
  await guests.actions.setRelayStage('production:ana', 'hidden');
  // An update from the service, here the start of the guest's video, must not undo the operator's
  // choice to hide the layer.
  await change('ana', { label: 'ana', status: 'vero' });
  expect(layers()).toEqual(['ana hidden']);
  // Going back to the audience removes the layer altogether, unlike hiding, which keeps it in the
  // list.
  people.moveToAttendees('production:ana');
  await settle();
  expect([layers(), relay('ana')?.webinarRole]).toEqual([[], 'attendee']);
});

test('off air is picture and sound, also while the service is away, and "Speaker" brings both back', async () => {
  const { people, layers, comeIn, store, world } = await openWebinar();
  const isMuted = () => store.getState().channels['guest:ana']?.muted;
  await comeIn('ana', { webinarRole: 'speaker', status: 'vero', webClient: true });
  // With both calls failing, whatever the next check finds was done by the Studio alone.
  for (const call of ['setContributionTally', 'setParticipantWebinar'] as const) world.failing.set(call, 'Away.');
  people.moveToAttendees('production:ana');
  // There is no `settle` before this line: picture and sound have to go off in the same step as
  // the host's press, not after an answer.
  expect([layers(), isMuted()]).toEqual([['ana hidden'], true]);
  await settle();
  world.failing.clear();
  await vi.advanceTimersByTimeAsync(5000);
  expect([layers(), isMuted()]).toEqual([['ana hidden'], true]);
  people.bringOnStage('production:ana');
  await settle();
  expect([layers(), isMuted()]).toEqual([['ana shown'], false]);

  // When the service has agreed, she may open her microphone in the audience, and is heard.
  people.moveToAttendees('production:ana');
  await vi.advanceTimersByTimeAsync(2000);
  // When the layer is gone, the channel may rest outside the mixer, so both places are searched
  // for it.
  const { channels, restingChannels } = store.getState();
  expect([layers(), (channels['guest:ana'] ?? restingChannels['guest:ana'])?.muted]).toEqual([[], false]);
});

// Two separate mutes are involved, the Studio's channel and the guest's remote audio. Asking to
// unmute must lift both and grant `canUnmute`, or she could speak and still not be heard.
test('"Ask to unmute" also undoes the mute of the host, and a refusal is shown with the person', async () => {
  const { people, comeIn, relay, store, world } = await openWebinar();
  await comeIn('ana', { status: 'vero', micOpen: true });
  const isMuted = () => store.getState().channels['guest:ana']?.muted;
  people.muteAll();
  await settle();
  expect([isMuted(), relay('ana')?.remoteAudioMuted]).toEqual([true, true]);
  people.askToUnmute('production:ana');
  await settle();
  expect([isMuted(), relay('ana')?.remoteAudioMuted, relay('ana')?.webinarPermissions?.canUnmute]).toEqual([
    false,
    false,
    true,
  ]);
  // A refused role goes back to the old one, and the reason is kept on the relay of the person it
  // concerns.
  world.failing.set('setParticipantWebinar', 'Ana has left.');
  people.makeCohost('production:ana');
  await settle();
  expect(relay('ana')).toMatchObject({ webinarError: 'Ana has left.', webinarRole: 'attendee' });
});

// The cohost decision is held while the speaker decision goes through. When the older answer
// finally arrives, it must not overwrite the newer role.
test('the later of two decisions about a person counts, even if the first one arrives last', async () => {
  const { people, comeIn, relay, world } = await openWebinar();
  await comeIn('ana');
  const held: (() => void)[] = [];
  world.held.set('setParticipantWebinar', held);
  people.makeCohost('production:ana');
  await settle();
  world.held.clear();
  people.bringOnStage('production:ana');
  await settle();
  for (const arrives of held) arrives();
  await settle();
  expect(relay('ana')?.webinarRole).toBe('speaker');
});

test('a person whom the host has turned away stays in the list, and can still be let in', async () => {
  const { people, comeIn, change, store } = await openWebinar();
  const blocked = () => groupParticipants(store.getState().relays, () => false).blocked.map(({ name }) => name);
  await comeIn('ana', { admissionStatus: 'pending' });
  people.deny('production:ana');
  await change('ana', { status: 'disconnected' });
  const { absentGuests, remoteSources, channels } = store.getState();
  // Besides the entry in the blocked list, nothing of Ana may remain: no absent guest, no layer
  // and no channel beyond the Studio's own two.
  expect([blocked(), absentGuests, remoteSources, Object.keys(channels)]).toEqual([['ana'], [], [], ['Mic', 'Master']]);
  people.admit('production:ana');
  await settle();
  expect(blocked()).toEqual([]);
});

test('a request to share a screen is shown for a minute', async () => {
  const { guests, comeIn, change, world, relay } = await openWebinar();
  await comeIn('ana');
  // The clock of the service is an hour behind.
  const ask = () => change('ana', { shareRequestedAt: new Date(Date.now() - 3_600_000).toISOString() });
  // The stamp is an hour old by the Studio's clock, yet the request must appear. Its minute
  // therefore has to run from when it was noticed, not from the stamp.
  await ask();
  const name = () => guests.shareRequests.getState().request?.name;
  expect([name(), world.notice?.title]).toEqual(['ana', 'ana wants to share their screen']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(name()).toBeUndefined();
  // The clock has moved by a minute, so this stamp differs from the first and counts as a new
  // request.
  await ask();
  expect(name()).toBe('ana');
  // Approving from the notice must also clear the request on the relay, or it would remain open
  // there.
  world.answer({ action: 'approve', ids: ['share:production:ana'] });
  await settle();
  expect([name(), relay('ana')?.shareRequestedAt]).toEqual([undefined, null]);
});

test('a request to share from before this page was loaded gets no second minute, also after a lost connection', async () => {
  const { guests, comeIn, change, store } = await openWebinar();
  // Makes the next guest list count as the first after loading. Ana's request is already in it and
  // is ignored, while Ben's comes later and is shown.
  patch(store, { isGuestListRead: false });
  await comeIn('ana', { shareRequestedAt: new Date(Date.now() - 120_000).toISOString() });
  expect(guests.shareRequests.getState().request).toBeNull();
  await comeIn('ben', { shareRequestedAt: new Date(Date.now()).toISOString() });
  expect(guests.shareRequests.getState().request?.name).toBe('ben');
  await vi.advanceTimersByTimeAsync(60_000);
  // Ben returns with the same stamp as before, which must not start another minute.
  for (const status of ['disconnected', 'vero']) await change('ben', { status });
  expect(guests.shareRequests.getState().request).toBeNull();
});

test('the room is told who is talking, but never about muted people', async () => {
  const { room, store, comeIn, guests } = await openWebinar();
  await comeIn('ana', { webinarRole: 'speaker', micOpen: true, status: 'vero' });
  const loud = new Set<string>();
  // `told` holds what is sent to the room, repeats included, with an empty name for nobody.
  // `wordOf` holds what the stage gets, without repeats in a row.
  const told: (string | undefined)[] = [];
  const wordOf: (string | null)[] = [];
  let isRoomClosed = false;
  const stop = followTalking({
    store,
    isRoomClosed: () => isRoomClosed,
    levels: { activity: (channel) => (loud.has(channel) ? 0.2 : 0) },
    setTalking: (id) => {
      if (id !== wordOf.at(-1)) wordOf.push(id);
    },
    runEvery: (ms, run) => {
      const timer = setInterval(run, ms);
      return () => clearInterval(timer);
    },
    ask: ((_name: string, { name }: { name?: string }) => {
      // The service never answers here, so the later messages show that sending does not wait for
      // an earlier reply.
      told.push(name);
      return new Promise(() => {});
    }) as typeof guests.ask,
  });
  const listen = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
  // The default gain applies to a channel that does not exist yet. An existing one keeps its own
  // gain, and `muted` comes last so that it wins.
  const mute = (channel: string, muted: boolean) =>
    store.update(({ channels, ...state }) => ({
      ...state,
      channels: { ...channels, [channel]: { gain: 75, ...channels[channel], muted } },
    }));

  // The host's microphone is loud but muted, so Ana must be named and the host must not.
  mute('Mic', true);
  loud.add('Mic').add('guest:ana');
  await listen(3);
  // Before the room opens, only the stage gets it.
  expect([wordOf, told]).toEqual([[null, 'production:ana'], []]);
  await room.actions.copyInvite().catch(() => {});
  // The same person goes on talking for twelve seconds, and the room hears of it twice: the
  // message is repeated, but not at every check.
  await listen(12);
  expect(told).toEqual(['ana', 'ana']);
  mute('guest:ana', true);
  await listen(3);
  mute('Mic', false);
  await listen(3);
  // Muting Ana first clears the name, and then the host, loud all the time, is named as soon as
  // the microphone is on.
  expect([wordOf.at(-1), told.slice(2)]).toEqual(['host', ['', 'Host']]);
  // A closed session: the stage still follows who talks.
  isRoomClosed = true;
  await listen(12);
  // While the session is closed, the room gets one empty name and no repeats, but the stage keeps
  // the host.
  expect([wordOf.at(-1), told.slice(4)]).toEqual(['host', ['']]);
  isRoomClosed = false;
  await listen(3);
  stop();
  await listen(3);
  // Reopening names the host again. Stopping sends a last empty name, so the room is not left with
  // an old one, and nothing follows it.
  expect(told.slice(5)).toEqual(['Host', '']);
});
