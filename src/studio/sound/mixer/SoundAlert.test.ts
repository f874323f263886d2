/*
 * Checks which one sentence the mixer shows for a given studio state, and what screen readers get
 * instead. Each row of the table is laid over a default state with the same three relays, and the
 * hearing is worked out from that state by the fixture. What each channel reaches is the same in
 * all rows, so differences in the text come from the channels and the few state fields a row sets.
 */
import { expect, test } from 'vitest';
import type { RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import type { ChannelMap } from '../channels';
import { hearingOf } from '../hearing.fixture';
import { soundAlertOf, spokenAlertOf } from './SoundAlert';

const open = { gain: 75, muted: false };
/**
 * Keeps the gain of 75, so that a row with it tests the mute alone and not a lowered fader.
 */
const muted = { ...open, muted: true };
/**
 * The socket numbers at the end of the label do not appear in the expected texts, which say “USB
 * Desk”.
 */
const desk = { ...open, type: 'manual-external', label: 'USB Desk (1-2)' };
/** The phone is the operator's own. */
const relays = ['Eva', 'Tom', 'Phone'].map(
  (name) => ({ id: name, contributionId: name, name, ownerDevice: name === 'Phone' }) as RelayRecord,
);
/**
 * The phone's bus is in here too. That Vero's alert names just Eva and Tom is therefore due to
 * `ownerDevice`, not to a missing send.
 */
const everybody = ['master', ...relays.map(({ id }) => `guest:${id}`)];
const sound = { sends: everybody, isHeldBack: false, isInPreview: false };
/**
 * Lists sends for muted channels as well. The alert has to leave those out by their state in
 * `channels`: with Mic and Master both muted, no guest counts as in earshot, and the text falls
 * through to the muted microphone.
 */
const allHear = { Mic: sound, desk: sound, daw: sound };

// `undefined` means that no alert is due. Rows about a merely muted microphone set `isVero` or
// `isRecordingLocal`, because that alert needs an audience; a lost microphone is reported with
// neither.
test.each<[what: string, channels: ChannelMap, more: Partial<StudioState>, says: string | undefined]>([
  ['all is well', { Mic: open }, { isVero: true }, undefined],
  [
    'there is no microphone',
    { Mic: { ...muted, error: 'Gone.' } },
    {},
    'No microphone is connected. Nobody hears you.',
  ],
  [
    'another program uses it',
    { Mic: { ...muted, error: 'In use.' } },
    { microphones: [{ deviceId: 'desk', label: 'Desk' }], selectedMicrophoneId: 'desk' },
    'In use.',
  ],
  ['Vero is muted', { Mic: open, Master: muted }, { isVero: true }, 'Vero is muted. Eva and Tom still hear the room.'],
  [
    'Vero and the Mic are muted',
    { Mic: muted, Master: muted },
    { isRecordingLocal: true },
    'Your microphone is muted. Nobody hears you.',
  ],
  ['a desk carries the sound', { Mic: muted, desk }, { isVero: true }, 'Your microphone is muted. “USB Desk” is on.'],
  [
    'a DAW carries the sound, and the own phone is on',
    {
      Mic: muted,
      daw: { ...open, type: 'daw-audio', label: 'Vocals' },
      phone: { ...open, type: 'guest', label: 'Phone', isOwnPhone: true },
    },
    { isVero: true },
    'Your microphone is muted. “Vocals” and “Phone” are on.',
  ],
  [
    'the host has taken their DAW off the broadcast, to talk to the next guest during a song',
    { Mic: muted, desk, daw: { ...open, type: 'daw-audio', label: 'Voice', isOnAir: false } },
    { isVero: true },
    'Your microphone is muted. “USB Desk” is on. “Voice” is off the broadcast.',
  ],
  [
    'the computer has only a desk',
    { Mic: { ...muted, error: 'Gone.' }, desk },
    {},
    'No microphone is connected. “USB Desk” is on.',
  ],
  [
    'Vero is muted, and the computer has only a desk',
    { Mic: { ...muted, error: 'Gone.' }, desk, Master: muted },
    { isVero: true },
    'Vero is muted. Eva and Tom still hear the room.',
  ],
  [
    'Vero is muted, and the host speaks through a DAW',
    { Mic: muted, daw: { ...open, type: 'daw-audio', label: 'Voice' }, Master: muted },
    { isVero: true },
    'Vero is muted. Eva and Tom still hear the room.',
  ],
  [
    'Vero is muted, and the desk is faded out',
    { Mic: muted, desk: { ...desk, gain: 2 }, Master: muted },
    { isVero: true },
    'Your microphone is muted. Nobody hears you.',
  ],
  [
    'the desk is muted, too, as at each start',
    { Mic: muted, desk: { ...desk, muted: true } },
    { isVero: true },
    'Your microphone is muted. “USB Desk” is muted.',
  ],
  [
    'the computer has only a desk, and that is muted',
    { Mic: { ...muted, error: 'Gone.' }, desk: { ...desk, muted: true } },
    {},
    'No microphone is connected. “USB Desk” is muted.',
  ],
  [
    'the desk is unplugged',
    { Mic: muted, desk: { ...desk, connected: false } },
    { isVero: true },
    'Your microphone is muted. Nobody hears you.',
  ],
])('when %s, the mixer says so', (_what, channels, more, says) => {
  // `more` comes last, so that a row can override anything before it.
  const state = { ...createDefaultStudioState(null), relays, channels, ...more };
  expect(soundAlertOf({ state, hearing: hearingOf(state), heard: allHear })).toBe(says);
});

test('a notice about an unheard voice is not read out a second time', () => {
  // The notice is about the desk and not the Mic, so it is not taken for the operator's own mute
  // and comes ahead of the microphone's alert.
  const missed = [{ matter: 'muted desk', because: 'muted' as const, channels: ['desk'], since: 0, lastAt: 5000 }];
  const channels = { Mic: muted, desk: { ...desk, muted: true } };
  const state = { ...createDefaultStudioState(null), channels, missed, isVero: true };
  const situation = { state, hearing: hearingOf(state), heard: allHear };
  // The same situation gives two texts. The visible one stops at the notice; the spoken one
  // empties `missed` first, goes on to the muted Mic, and adds the desk as another input that is
  // off.
  expect(soundAlertOf(situation)).toBe('“USB Desk” is muted.');
  expect(spokenAlertOf(situation)).toBe('Your microphone is muted. “USB Desk” is muted.');
});
