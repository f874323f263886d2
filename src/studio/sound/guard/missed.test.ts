/*
 * Checks which silenced sounds the operator is told about, and which of them get a notice. One
 * table describes situations as differences from a show with open channels. A helper builds a
 * moment from each, then replays it second by second, handing every answer of whoIsMissed back in
 * as the next call's history, because durations exist only in that history. The matters that
 * isTold lets through are compared as one string. A smaller table feeds noticedOf a fixed history
 * and varies what is closed or being read.
 */
import { expect, test } from 'vitest';
import { emptyComposition, type MediaSource, type RemoteSource } from '../../composition';
import type { GuestRecord, RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import type { StudioAudioChannel } from '../channels';
import { normalizeGuestGroups } from '../guests/guestGroups';
import { hearingOf } from '../hearing.fixture';
import { isTold, type Moment, noticedOf, type Watched, whoIsMissed } from './missed';

const place = { x: 0, y: 0, w: 1, h: 1, visible: true };
/**
 * Without a type the key is left out altogether, as for Mic and Master. Fields in `more` win over
 * the defaults of an open channel.
 */
const channel = (type?: string, more: Partial<StudioAudioChannel> = {}): StudioAudioChannel => ({
  gain: 75,
  muted: false,
  ...(type && { type }),
  ...more,
});
/**
 * The id has to agree with `relayId` of the remote layer and with the channel name "guest:ada", or
 * the guest in the picture and the guest who is heard would be two different ones.
 */
const ada = {
  id: 'ada',
  contributionId: 'ada',
  sourceType: 'mobile-device',
  admissionStatus: 'approved',
} as GuestRecord;
/**
 * There are two DAW tracks because a muted or faded DAW is missed only while no other DAW is open.
 * An open track counts even when it makes no sound, so rows about a single DAW close the other
 * one.
 */
const CHANNELS = {
  Mic: channel(),
  Hall: channel('manual-external'),
  Lavalier: channel('audio-interface'),
  Music: channel('daw-audio'),
  Voice: channel('daw-audio'),
  'media:film': channel('media-audio'),
  Master: channel(),
};

type Given = {
  /** What is different from a show in which all channels are open. */
  keys?: Record<string, Partial<StudioAudioChannel>>;
  /** Who makes a sound, and how loud. */
  sounds?: Record<string, number>;
  shows?: 'people' | 'slides' | 'Ada' | 'a film';
  /**
   * Follows from `shows: 'Ada'` unless given. Set it for a guest who is connected but not in the
   * picture.
   */
  hasGuest?: boolean;
  /** The guest has muted their own microphone. */
  isSelfMuted?: boolean;
  /**
   * Each field given here replaces the default field whole: `assigned` moves Ada off the stage,
   * while `onAir` alone leaves her there.
   */
  groups?: object;
  talkback?: string;
  /**
   * These keep their entry in `heard` unless `closed` names them, too. "Master" stands for the
   * whole mix.
   */
  stopped?: string[];
  /** Channels without a source. */
  closed?: string[];
  /**
   * Relays and channels in here have no effect, since the moment sets its own after it.
   */
  state?: Partial<StudioState>;
};

/** Who the operator is told of after `seconds` of this. */
const toldAfter = (seconds: number, given: Given): string => {
  const {
    keys = {},
    sounds = {},
    shows = 'people',
    hasGuest = shows === 'Ada',
    groups,
    talkback = null,
    closed = [],
  } = given;
  const start = createDefaultStudioState(null);
  const relays: RelayRecord[] = hasGuest ? [{ ...ada, contributorSelfMuted: given.isSelfMuted }] : [];
  // The encoder's channel exists only in rows that set a key for it, and it has no relay behind
  // it. The guest's channel comes and goes with the relay.
  const voices = {
    ...CHANNELS,
    ...(hasGuest && { 'guest:ada': channel('guest', { label: 'Ada' }) }),
    ...(keys['OBS Audio'] && { 'OBS Audio': channel('guest') }),
  };
  // Keys change channels that exist and never add one: a name that is not among the voices is
  // ignored.
  const channels = Object.fromEntries(Object.entries(voices).map(([name, one]) => [name, { ...one, ...keys[name] }]));
  const allGroups = normalizeGuestGroups({ assigned: { 'guest:ada': 'stage' }, ...groups });
  const empty = emptyComposition(start);
  const camera = { ...place, id: 'c', deviceId: 'c', name: 'Camera' };
  const remoteSources = [{ ...place, id: 'ada', relayId: 'ada', name: 'Ada' } as RemoteSource];
  // The id must be the part after "media:" in the channel name. Having no settings, the film does
  // not loop, so it comes to an end and is missed when it is silenced.
  const mediaSources = [{ ...place, id: 'film', name: 'Film', kind: 'video', filePath: 'film.mp4' } as MediaSource];
  const canvases = {
    people: { cameraSources: [camera] },
    slides: {},
    Ada: { remoteSources },
    'a film': { mediaSources },
  };
  const shown = { ...empty, ...canvases[shows] };
  // A closed channel gets no such entry below, which reads as having no source. `isInPreview:
  // false` is what makes the others count as on the air.
  const heard = { sends: ['master'], isHeldBack: false, isInPreview: false };
  // The same peaks return at each look, so whoever makes a sound makes it without a pause. Nothing
  // is attended, so no matter is kept because somebody reads its notice.
  const moment: Omit<Moment, 'now'> = {
    state: { ...start, isVero: true, ...given.state, relays, channels },
    hearing: hearingOf({ channels, relays, groups: allGroups, talkback }),
    groups: allGroups,
    shown,
    heard: Object.fromEntries(Object.keys(channels).flatMap((name) => (closed.includes(name) ? [] : [[name, heard]]))),
    peaks: sounds,
    stopped: given.stopped ?? [],
    attended: new Set<string>(),
  };
  let missed: ReturnType<typeof whoIsMissed> = [];
  // `since` is set at the first look and carried along through `missed`. Passing an empty list
  // each time would restart it, and nothing but a silent group would ever be told.
  for (let second = 0; second <= seconds; second += 1) missed = whoIsMissed({ ...moment, now: second * 1000 }, missed);
  return missed
    .filter(isTold)
    .map(({ matter }) => matter)
    .join(', ');
};

const muted = { muted: true };
const off = { isOnAir: false };
/**
 * At 0.1 the guest is well above the speech level of 0.018, so an empty answer comes from being
 * backstage and not from being too quiet.
 */
const TALKS_BACKSTAGE = {
  hasGuest: true,
  groups: { assigned: { 'guest:ada': 'backstage' } },
  sounds: { 'guest:ada': 0.1 },
};
const ROOM_OFF = { Mic: off, Hall: off, Lavalier: off, Music: off, Voice: off };

// An empty last column means that nothing is told, and a title with "…" continues the row above.
// Levels are compared with each other as well as with 0.018. With Mic 0.2 and a muted Hall 0.1,
// the Hall only picks up the host; with Mic 0.02 and Hall 0.1, the Hall is louder than all that is
// heard, and is told. Several matters come loudest first, as in "muted Mic, muted Voice".
test.each<[situation: string, given: Given, told: string]>([
  ['the host speaks into the muted Mic', { keys: { Mic: muted }, sounds: { Mic: 0.1 } }, 'muted Mic'],
  ['… beside a louder open input', { keys: { Mic: muted }, sounds: { Mic: 0.1, Hall: 0.2 } }, 'muted Mic'],
  ['a muted input picks up the host', { keys: { Hall: muted }, sounds: { Mic: 0.2, Hall: 0.1 } }, ''],
  ['somebody speaks into a muted input', { keys: { Hall: muted }, sounds: { Mic: 0.02, Hall: 0.1 } }, 'muted Hall'],
  ['the hall is off the broadcast since yesterday', { keys: { Hall: off }, sounds: { Hall: 0.1 } }, 'routing Hall'],
  [
    'a film is off the broadcast',
    { keys: { 'media:film': off }, sounds: { 'media:film': 0.1 }, shows: 'a film' },
    'routing media:film',
  ],
  ['an encoder is', { keys: { 'OBS Audio': off }, sounds: { 'OBS Audio': 0.1 } }, 'routing OBS Audio'],
  [
    'in a break with slides, the host talks to a guest, off the broadcast',
    { keys: ROOM_OFF, sounds: { Mic: 0.1 }, shows: 'slides', hasGuest: true },
    '',
  ],
  ['in a break with slides, the hall speaks', { keys: ROOM_OFF, sounds: { Hall: 0.1 }, shows: 'slides' }, ''],
  [
    'the camera is on air again, and nobody of the room is heard',
    { keys: ROOM_OFF, sounds: { Mic: 0.1 }, hasGuest: true },
    'routing Mic',
  ],
  [
    'only a guest is in the picture, who is heard, and the host is off the broadcast',
    { keys: ROOM_OFF, sounds: { Mic: 0.1 }, shows: 'Ada' },
    '',
  ],
  [
    '… and the guest has muted their own microphone',
    { keys: ROOM_OFF, sounds: { Mic: 0.1 }, shows: 'Ada', isSelfMuted: true },
    'routing Mic',
  ],
  [
    'the host is off the broadcast behind the camera, and others speak in front of it',
    { keys: { Mic: off }, sounds: { Mic: 0.1 }, hasGuest: true },
    '',
  ],
  [
    'a DAW plays that was faded out last week',
    { keys: { Music: { gain: 0 } }, sounds: { Music: 0.1 }, closed: ['Voice'] },
    'fader Music',
  ],
  [
    'the host talks over music that was faded out and plays on',
    { keys: { Music: { gain: 0 } }, sounds: { Music: 0.2, Mic: 0.1 }, closed: ['Voice'] },
    '',
  ],
  [
    'the host talks into the muted Mic, and has faded out the music for it',
    { keys: { Mic: muted, Music: { gain: 0 } }, sounds: { Music: 0.2, Mic: 0.1 }, closed: ['Voice'] },
    'muted Mic',
  ],
  ['a muted click track plays beside music', { keys: { Voice: muted }, sounds: { Voice: 0.2, Music: 0.1 } }, ''],
  [
    'the host speaks through a DAW that is muted by mistake, and the muted Mic beside it is louder',
    { keys: { Mic: muted, Voice: muted }, sounds: { Mic: 0.2, Voice: 0.1 }, closed: ['Music'] },
    'muted Mic, muted Voice',
  ],
  [
    'Vero is muted, and the host is heard in a DAW, too',
    { keys: { Master: muted }, sounds: { Mic: 0.2, Voice: 0.1 } },
    'master-muted',
  ],
  [
    'Vero is muted, and three speak',
    { keys: { Master: muted }, sounds: { Mic: 0.1, Hall: 0.1, Lavalier: 0.1 } },
    'master-muted',
  ],
  ['Vero is muted, and a guest speaks backstage', { keys: { Master: muted }, ...TALKS_BACKSTAGE }, ''],
  ['the hall is soloed, and a guest speaks backstage', { keys: { Master: { solo: 'Hall' } }, ...TALKS_BACKSTAGE }, ''],
  ['the fader of a guest backstage is at the bottom', { keys: { 'guest:ada': { gain: 0 } }, ...TALKS_BACKSTAGE }, ''],
  ['the hall is soloed, and nobody else speaks', { keys: { Master: { solo: 'Hall' } }, sounds: { Hall: 0.2 } }, ''],
  ['… and somebody sings', { keys: { Master: { solo: 'Hall' } }, sounds: { Hall: 0.2, Lavalier: 0.1 } }, 'solo Hall'],
  [
    '… on another track of the same DAW',
    { keys: { Master: { solo: 'Music' } }, sounds: { Music: 0.2, Voice: 0.1 } },
    'solo Music',
  ],
  [
    'a solo has left the Mic muted, which its own notice says',
    { keys: { Mic: { muted: true, closedBySolo: true } }, sounds: { Mic: 0.1 } },
    '',
  ],
  ['the host holds "Talk"', { keys: { Mic: muted }, sounds: { Mic: 0.1 }, talkback: 'backstage', hasGuest: true }, ''],
  [
    'guests are in the picture, and their group is off the broadcast',
    { shows: 'Ada', groups: { onAir: { stage: false } } },
    'group stage',
  ],
  [
    'the host has taken this one guest off the broadcast',
    { shows: 'Ada', groups: { exceptions: { 'guest:ada': { master: false } } }, sounds: { 'guest:ada': 0.1 } },
    '',
  ],
  ['a guest on stage loses the line', { shows: 'Ada', stopped: ['guest:ada'] }, 'stopped guest:ada'],
  [
    'a guest backstage loses the line',
    { hasGuest: true, groups: { assigned: { 'guest:ada': 'backstage' } }, stopped: ['guest:ada'] },
    '',
  ],
  ['a muted microphone is unplugged', { keys: { Mic: muted }, stopped: ['Mic'], closed: ['Mic'] }, ''],
  ['the only microphone is unplugged', { stopped: ['Mic'], closed: Object.keys(CHANNELS) }, 'stopped Master'],
  ['the whole mix stands still', { stopped: ['Master'] }, 'stopped Master'],
  ['nobody listens', { keys: { Mic: muted }, sounds: { Mic: 0.1 }, state: { isVero: false } }, ''],
])('when %s, the operator is told of: %s', (_situation, given, told) => {
  // Six seconds give a span of 6000 ms, past the 1200 ms for a sound and the 5000 ms for a stopped
  // source. With four, the rows about stopped sources would be told nothing.
  expect(toldAfter(6, given)).toBe(told);
});

test.each([
  ['the newest of each kind has a notice', [], '', 'stopped Music, muted Lavalier'],
  ['the one that is read stays', [], 'muted Hall', 'stopped Music, muted Hall'],
  ['a closed one gives way', ['muted Lavalier'], '', 'stopped Music, muted Hall'],
])('%s', (_what, closed, read, noticed) => {
  // The shortest span here is 60 - 20 = 40 seconds, so all three are told and only age, closing
  // and reading decide.
  const since = (seconds: number, because: Watched['because'], name: string): Watched => ({
    matter: `${because} ${name}`,
    because,
    channels: [name],
    since: seconds * 1000,
    lastAt: 60_000,
  });
  // The newest stands first, so the rows pass only if noticedOf sorts by `since` itself. Of the
  // two muted ones Lavalier (20) is newer than Hall (10), and Hall takes over once Lavalier is
  // closed.
  const missed = [since(20, 'muted', 'Lavalier'), since(10, 'muted', 'Hall'), since(5, 'stopped', 'Music')];
  // The order counts: the stopped source comes before the other matter.
  expect(noticedOf(missed, closed, read).map(({ matter }) => matter)).toEqual(noticed.split(', '));
});
