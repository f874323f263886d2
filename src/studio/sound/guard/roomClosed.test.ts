/*
 * Checks when the people in the room count as being among themselves. Each row gives raw channels,
 * which the hearing fixture turns into routed ones before `isRoomClosed` judges them together with
 * a composition. The rows that close the room come first, then similar ones that leave it open, so
 * that a pair shows which detail decides.
 */
import { expect, test } from 'vitest';
import { emptyComposition, type RemoteSource } from '../../composition';
import type { RelayRecord } from '../../remote';
import { createDefaultStudioState } from '../../studioState';
import type { ChannelMap } from '../channels';
import { normalizeGuestGroups } from '../guests/guestGroups';
import { hearingOf } from '../hearing.fixture';
import { isRoomClosed } from './roomClosed';

const on = { gain: 75, muted: false };
const muted = { ...on, muted: true };
const off = { ...on, isOnAir: false };
/**
 * Has to count as a microphone: in the row with a muted operator, only the hall can close the
 * room.
 */
const hall = { ...on, type: 'manual-external' };
const hallOff = { ...hall, isOnAir: false };
const film = { ...on, type: 'media-audio' };
const daw = { ...on, type: 'daw-audio' };
const guest = { ...on, type: 'guest' };
const relays = [
  { id: 'ada', contributionId: 'ada', sourceType: 'mobile-device', admissionStatus: 'approved' } as RelayRecord,
];
const groups = normalizeGuestGroups({ assigned: { 'guest:ada': 'stage' } });

/**
 * Without `shows` nobody is in the picture, and without `talkback` no “Talk” is held.
 */
type Given = { channels: ChannelMap; shows?: 'a picture' | 'people'; talkback?: string };

// The faded Master has a gain of 2, so silence begins above zero. A DAW is a voice only while
// people are shown: the singing host keeps the room open, but a DAW behind a picture does not. The
// click track is off the broadcast without closing anything, because a DAW is no microphone.
test.each<[when: string, isClosed: boolean, given: Given]>([
  ['Vero is muted', true, { channels: { Mic: on, Master: muted } }],
  ['Vero is faded out', true, { channels: { Mic: on, Master: { ...on, gain: 2 } } }],
  ['the hall is off the broadcast, and music plays', true, { channels: { Mic: off, hall: hallOff, film } }],
  ['… and the operator is muted', true, { channels: { Mic: muted, hall: hallOff, film } }],
  ['… and the music comes from a DAW', true, { channels: { Mic: off, hall: hallOff, daw } }],
  ['… and the music is soloed', true, { channels: { Mic: off, film, Master: { ...on, solo: 'film' } } }],
  ['… and the operator holds "Talk"', true, { channels: { Mic: off, hall: hallOff }, talkback: 'backstage' }],
  ['… and a guest was left on the air', true, { channels: { Mic: off, hall: hallOff, 'guest:ada': guest } }],

  ['everybody is heard', false, { channels: { Mic: on, hall } }],
  ['a second microphone reaches the guests alone', false, { channels: { Mic: on, hall: hallOff } }],
  ['the host sings through a DAW', false, { channels: { Mic: off, daw }, shows: 'people' }],
  ['the host directs a talk of guests', false, { channels: { Mic: off, 'guest:ada': guest }, shows: 'people' }],
  ['the host is muted during a film', false, { channels: { Mic: muted, film } }],
  [
    'a click track reaches the band alone during a countdown',
    false,
    { channels: { Mic: muted, daw, click: { ...daw, isOnAir: false }, film } },
  ],
  ['a film is soloed', false, { channels: { Mic: on, film, Master: { ...on, solo: 'film' } } }],
  ['the host holds "Talk"', false, { channels: { Mic: on }, talkback: 'backstage' }],
])('when %s, the room is closed: %s', (_when, isClosed, { channels, shows, talkback = null }) => {
  const ada = { id: 'ada', relayId: 'ada', name: 'Ada', x: 0, y: 0, w: 960, h: 540, visible: true } as RemoteSource;
  const shown = { ...emptyComposition(createDefaultStudioState(null)), remoteSources: shows === 'people' ? [ada] : [] };
  // `isRoomClosed` reads `sends` and `isForTalk`, which no row sets. They come from `hearingOf`,
  // as does the effect of a held “Talk”.
  expect(isRoomClosed(hearingOf({ channels, relays, groups, talkback }).channels, shown)).toBe(isClosed);
});
