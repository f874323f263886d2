/*
 * Checks the rules behind the webinar's panels: who gets a microphone place, how people, messages,
 * questions and reactions are sorted and counted, which planned webinar is offered, and what the
 * watchers of the store do. Most tests call a plain function with fixed times, so no real clock
 * matters. The others build a store, attach the code under test, change the store with `patch` or
 * call an action, and read what the fakes were told.
 */
import { expect, test, vi } from 'vitest';
import type { PlannedWebinar, RoomReaction, WebinarMessage, WebinarQuestion } from '../../../bridge/guests/production';
import { createStore, patch } from '../../store';
import type { ScreenSource } from '../composition';
import type { Guests } from '../guests';
import type { ChatItem } from '../program';
import type { GuestRecord } from '../remote';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import {
  countNewComments,
  countUnread,
  mergeWebinarMessages,
  orderQuestions,
  reactionsSince,
  roomReactionRows,
  toggleReaction,
} from './chat/roomTalk';
import { createCameraKey } from './people/hostCamera';
import { nextMicSlots } from './people/micSlots';
import { groupParticipants, raisedHandAgoText } from './people/participants';
import { createPeopleActions } from './people/peopleActions';
import {
  defaultScheduleSlot,
  formatScheduleLine,
  formatWebinarLength,
  nearestWebinar,
  scheduleTimeToIso,
  upcomingWebinars,
} from './plans/planTimes';
import { keepHostMuted } from './room/keepHostMuted';
import { watchNewShares } from './workspace/newShares';

/**
 * An admitted attendee who is being received and is not on stage. Each test overrides only the
 * fields that matter to it, and the id doubles as the name, so that expected lists can be read
 * easily.
 */
const attendee = (id: string, fields: Partial<GuestRecord> = {}): GuestRecord => ({
  id,
  name: id,
  contributionId: id,
  sourceType: 'mobile-device',
  status: 'receiving',
  stage: 'hidden',
  admissionStatus: 'approved',
  webinarRole: 'attendee',
  ...fields,
});

test('attendees are still received for a minute after closing their microphone, unless others need the place', () => {
  // `nextMicSlots` keeps its memory in this map between calls, which is why the same one is passed
  // on. It is cleared once, so that the minute starts afresh at time 0.
  const closedSince = new Map<string, number>();
  // Eight open microphones take all the places, so the silent ninth person loses theirs at once,
  // without the minute of grace.
  const speaking = Array.from({ length: 8 }, (_, index) => attendee(`${index}`, { webinarMicOpen: true }));
  const silent = attendee('silent', { hasMicSlot: true });
  expect(nextMicSlots([...speaking, silent], closedSince, 0).has('silent')).toBe(false);
  closedSince.clear();
  // A closed microphone keeps a place but does not earn one: "new" has no `hasMicSlot` and gets
  // nothing, although places are free.
  expect([...nextMicSlots([silent, attendee('new')], closedSince, 0)]).toEqual(['silent']);
  // The minute ends exactly at 60,000 ms: one millisecond earlier the place is still held.
  expect(nextMicSlots([silent], closedSince, 59_999).size).toBe(1);
  expect(nextMicSlots([silent], closedSince, 60_000).size).toBe(0);
});

test('pressed again while it opens, the camera opens once', async () => {
  const store = createStore({ cameraSources: [], selectedCameraId: 'desk' } as unknown as StudioState);
  const opened: string[] = [];
  // The push happens during the call itself, before the promise settles, so the check after two
  // presses needs no waiting. The fake adds no camera to the store.
  const open = async (deviceId: string) => void opened.push(deviceId);
  const press = createCameraKey(store, { open, reconnect: () => {} }, () => {});
  press();
  press();
  expect(opened).toEqual(['desk']);
  // A timer runs after the callbacks of settled promises, so the first opening is over by then and
  // a third press counts again.
  await new Promise((settled) => setTimeout(settled));
  press();
  expect(opened).toEqual(['desk', 'desk']);
});

test('the people of a room, each in their place', () => {
  const at = (seconds: number) => new Date(seconds * 1000).toISOString();
  // The records are out of order on purpose: the hands and the waiting people have to come back
  // with the earliest first. The departed person and the encoder must appear in none of the lists.
  const groups = groupParticipants(
    [
      attendee('guest', { contributorSelfMuted: true }),
      attendee('second hand', { handRaisedAt: at(20) }),
      attendee('first hand', { handRaisedAt: at(10) }),
      attendee('speaker', { webinarRole: 'speaker' }),
      attendee('phone', { ownerDevice: true, remoteAudioMuted: true }),
      attendee('late', { admissionStatus: 'pending', requestedAt: at(30) }),
      attendee('early', { admissionStatus: 'pending', requestedAt: at(5) }),
      attendee('gone', { departed: true }),
      { id: 'encoder', name: 'encoder', sourceType: 'external-rtmp', status: 'receiving', stage: 'preview' },
    ],
    () => false,
  );
  const { inRoomCount, ...lists } = groups;
  const names = Object.fromEntries(Object.entries(lists).map(([key, people]) => [key, people.map(({ name }) => name)]));
  expect([inRoomCount, names]).toEqual([
    6,
    {
      onStage: ['phone (mobile)', 'speaker'],
      raisedHands: ['first hand', 'second hand'],
      attendees: ['guest'],
      waiting: ['early', 'late'],
      blocked: [],
    },
  ]);
  // The second hand was raised 5 s in the future, as happens when two clocks disagree. It reads
  // 0:00 instead of a negative time.
  expect([75_000, -5000].map((ago) => raisedHandAgoText(100_000 - ago, 100_000))).toEqual([
    'Raised 1:15 ago',
    'Raised 0:00 ago',
  ]);
});

test.each([
  { who: 'a guest of the Studio', webClient: false, isHeldBack: true },
  { who: 'somebody who may open the microphone again', webClient: true, isHeldBack: false },
])('moved to the audience, $who is held back by the server: $isHeldBack', async ({ webClient, isHeldBack }) => {
  // Collects every value that the server is sent. The test asks only whether `true` was among
  // them, so a call that lifts the hold does not disturb it.
  const held: boolean[] = [];
  const actions = {
    // Runs the given decision at once, because the steps inside it would otherwise never happen in
    // this test.
    closeMicrophone: (_id: string, decide: () => Promise<void>) => decide(),
    setRelayStage: async () => {},
    setParticipantWebinar: async () => {},
    setRemoteContributionAudioMuted: async (_id: string, isHeld: boolean) => void held.push(isHeld),
  } as unknown as Guests['actions'];
  const relays = [attendee('dora', { webinarRole: 'speaker', webClient })];
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), relays });
  await createPeopleActions({ store, guests: { actions } }).moveToAttendees('dora');
  expect(held.includes(true)).toBe(isHeldBack);
});

test('reactions rise after the first read, whatever the clock of this computer says', () => {
  const at = (second: number, reaction = 'clap'): RoomReaction => ({
    reaction,
    at: new Date(second * 1000).toISOString(),
  });
  // Without an earlier mark nothing is fresh; the read only sets the mark to the newest time, 2 s
  // = 2000. This keeps old reactions from rising when the panel opens.
  const first = reactionsSince([at(1), at(2)], undefined);
  expect(first).toEqual({ fresh: [], shownUntil: 2000 });
  // Against the mark of 2000, the one at 2 s is old and the unknown one is dropped. Those at 3 s
  // and 4 s remain, sorted by time.
  const next = reactionsSince([at(4, '🚀'), at(3), at(2), at(5, 'unknown')], first.shownUntil);
  expect(next.fresh.map(({ reaction }) => reaction)).toEqual(['clap', '🚀']);
  // An empty first read has to leave a mark as well, or the first reaction of a webinar would be
  // taken for an old one.
  expect(reactionsSince([at(1)], reactionsSince([], undefined).shownUntil).fresh).toHaveLength(1);
  // The six standard reactions keep their rows even at zero. Other emoji follow them, while a name
  // that is neither is left out.
  const rows = roomReactionRows({ '🚀': 2, heart: 1, unknown: 5, '🐟': 3 });
  expect(rows.map(({ emoji, count }) => `${emoji}${count}`)).toEqual([
    '👏0',
    '❤️1',
    '😂0',
    '😮0',
    '🎉0',
    '👍0',
    '🐟3',
    '🚀2',
  ]);
});

test('messages are kept once each, in their order, and counted until they are seen', () => {
  const said = (id: string, second: number, role = 'guest'): WebinarMessage => ({
    id,
    body: id,
    createdAt: new Date(second * 1000).toISOString(),
    sender: { role },
  });
  const messages = mergeWebinarMessages([], [said('b', 2), said('c', 2), said('a', 1), said('host', 3, 'owner')]);
  expect(messages.map(({ id }) => id)).toEqual(['a', 'b', 'c', 'host']);
  // Nothing new has to return the very same array, which `toBe` checks by identity.
  expect(mergeWebinarMessages(messages, [said('a', 1)])).toBe(messages);
  // After "a" come "b" and "c"; the owner's message never counts. If the last seen id is not in
  // the list, all three messages of guests are unread.
  expect([countUnread(messages, 'a'), countUnread(messages, 'forgotten')]).toEqual([2, 3]);
  const comments = [{ id: 'new' }, { id: 'own', isCommentByStreamer: true }, { id: 'seen' }] as ChatItem[];
  // Comments run from the newest to the oldest, so the unread ones stand before the last seen. The
  // streamer's own is not counted: 1 with a mark, 2 without.
  expect([countNewComments(comments, comments[2]), countNewComments(comments, undefined)]).toEqual([1, 2]);
  const given = toggleReaction([{ reaction: 'party', by: ['ana'], count: 1 }], 'heart');
  expect(given.map(({ reaction }) => reaction)).toEqual(['heart', 'party']);
  expect(toggleReaction(given, 'heart')).toHaveLength(1);
});

const plan = (id: string, scheduledFor: string, fields = {}): PlannedWebinar => ({
  production: { id, webinar: { scheduledFor, ...fields } },
  link: null,
});

// Times without a zone are read as local ones, both here and in the plans, so the result is the
// same in every time zone. The past counts as well: at 20:20 the talk at 21:00 is 40 minutes away
// and "tonight" 80, so the talk wins. After more than three weeks, nothing is offered.
test.each([
  ['after the end, since the host has had to start Studio again', '2026-05-04T20:05', 'tonight'],
  ['the next morning, for another group', '2026-05-05T09:00', 'tonight'],
  ['the next morning, before the second day', '2026-05-05T09:00', 'second day', ['second day', '2026-05-05T11:00']],
  ['in a week', '2026-05-11T18:00', 'next week'],
  ['when the second group comes', '2026-05-04T19:31', 'second group', ['second group', '2026-05-04T19:30']],
  ['before a late talk', '2026-05-04T20:20', 'late talk', ['late talk', '2026-05-04T21:00']],
  ['long before all of them', '2026-05-01T10:00', 'tonight'],
  ['a month later', '2026-06-04T10:00', undefined],
] as const)('the webinar that is offered %s', (_when, now, expected, other?: readonly [string, string]) => {
  const course = [plan('next week', '2026-05-11T19:00'), plan('tonight', '2026-05-04T19:00')];
  const plans = other ? [plan(...other), ...course] : course;
  expect(nearestWebinar(plans, Date.parse(now))?.production.id).toBe(expected);
});

test('planned webinars, in words and in order', () => {
  const now = Date.parse('2026-05-02T14:10:00');
  const plans = [
    plan('tomorrow', '2026-05-03T10:00:00'),
    plan('running', '2026-05-02T13:30:00'),
    plan('over', '2026-05-02T13:00:00'),
    plan('opened', '2026-05-03T09:00:00', { openedAt: '2026-05-02T10:00:00' }),
    plan('odd', 'soon'),
  ];
  const late = plan('yesterday', '2026-05-01T12:00:00');
  // At 14:10 a webinar from 13:00 is still listed, but yesterday's is not, nor the one whose date
  // cannot be read. The order follows the planned time, even for one that was opened early.
  expect(upcomingWebinars([...plans, late], now).map(({ production }) => production.id)).toEqual([
    'over',
    'running',
    'opened',
    'tomorrow',
  ]);
  expect([45, 60, 90, Number.NaN].map(formatWebinarLength)).toEqual(['45 min', '1 h', '1 h 30', '0 min']);
  expect(formatScheduleLine('2026-05-02T15:00:00', 60)).toBe('Sat 2 May · 15:00 · 1 h');
  // A full hour that is only 30 minutes away is passed over: 14:30 gives 16:00, not 15:00. At
  // 23:40 midnight is too near, so the date moves on, too.
  expect(['14:10', '14:30', '23:40'].map((time) => defaultScheduleSlot(new Date(`2026-05-02T${time}`)))).toEqual([
    { date: '2026-05-02', time: '15:00' },
    { date: '2026-05-02', time: '16:00' },
    { date: '2026-05-03', time: '01:00' },
  ]);
  // An empty time and a month 13 both give null instead of an invalid date.
  expect([scheduleTimeToIso('2026-05-02', ''), scheduleTimeToIso('2026-13-02', '10:00')]).toEqual([null, null]);
});

test('answered questions go below the open ones, but none moves while the host is about to press', () => {
  const ask = (id: string, upvotes: number, status: WebinarQuestion['status'] = 'open') =>
    ({ id, upvotes, status }) as WebinarQuestion;
  const ids = (questions: readonly WebinarQuestion[]) => questions.map(({ id }) => id);
  const before = orderQuestions([ask('answered', 9, 'answered'), ask('silly', 3), ask('good', 2)]);
  expect(ids(before)).toEqual(['silly', 'good', 'answered']);
  const after = [ask('new', 9), ask('answered', 9, 'answered'), ask('good', 4), ask('silly', 3, 'dismissed')];
  // With the ids already on screen, their order stays, although "silly" was dismissed and "good"
  // has more votes. A new question goes to the end even with nine votes.
  expect(ids(orderQuestions(after, ids(before)))).toEqual(['silly', 'good', 'answered', 'new']);
  expect(ids(orderQuestions(after))).toEqual(['new', 'good', 'answered', 'silly']);
});

test('only a screen that is added to the open stage is a new one', () => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), system: 'varbinar', activeScene: 'a' });
  const onNew = vi.fn();
  const stop = watchNewShares(store, onNew);
  const share = (id: string, fields = {}): ScreenSource => ({ id, name: id, x: 0, y: 0, w: 9, h: 9, ...fields });
  patch(store, { screenShares: [share('slides')] });
  expect(onNew).toHaveBeenCalledTimes(1);
  patch(store, { screenShares: [share('slides', { x: 5 })] });
  // Screens that arrive together with another scene, or with another system, are not new ones.
  // Neither is the moved one above, whose id is known.
  patch(store, { activeScene: 'b', screenShares: [share('film')] });
  patch(store, { system: 'studio', screenShares: [share('game')] });
  expect(onNew).toHaveBeenCalledTimes(1);
  stop();
});

test.each([
  { before: 'another Studio', hostMicMuted: true, isMuted: true },
  { before: 'another Studio', hostMicMuted: false, isMuted: false },
  { before: 'nobody', hostMicMuted: true, isMuted: false },
])('held by $before before, with its host muted: $hostMicMuted; here, the microphone is muted: $isMuted', (given) => {
  const webinar = { enabled: true, state: 'open' as const };
  const remoteProduction = { id: 'p', webinar, isLeading: false, hostMicMuted: given.hostMicMuted };
  const channels = { Mic: { gain: 75, muted: false }, Master: { gain: 75, muted: false } };
  // Either the room was there already, led by another Studio, or there was none. Only in the first
  // case does `hostMicMuted` tell of a host to take over from.
  const start = given.before === 'nobody' ? null : remoteProduction;
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    system: 'varbinar',
    channels,
    remoteProduction: start,
  });
  const told = vi.fn();
  // Has to watch before the patch below, since it acts on the change from `start` to leading.
  keepHostMuted(store, { showNoticeModal: told });
  patch(store, { remoteProduction: { ...remoteProduction, isLeading: true } });
  const { Mic, Master } = store.getState().channels;
  // Speakers are still heard.
  expect([Mic?.muted, Master?.muted, told.mock.calls.length]).toEqual([given.isMuted, false, given.isMuted ? 1 : 0]);
});
