/*
 * Checks the words of the notices. The first table pins title and text for a reason and its
 * channels, given what else is open, muted, soloed or failing. The second keeps the reason
 * "master-muted" and changes the kind of show, which decides who is said to hear nothing.
 */
import { expect, test } from 'vitest';
import { createDefaultStudioState } from '../../studioState';
import { hearingOf } from '../hearing.fixture';
import type { Missed } from './missed';
import { missedWords } from './missedWords';

const open = { gain: 75, muted: false };
const muted = { ...open, muted: true };
/**
 * The notices are expected to say “USB Desk”, without the channel numbers in brackets.
 */
const desk = { ...open, type: 'manual-external', label: 'USB Desk (1-2)' };
const daw = { ...open, type: 'daw-audio', label: 'Voice' };

// Names are split at spaces, so "Master desk" is two channels: the Master changes the title to "No
// audio", while the text still explains the desk. `more` adds channels beside the Mic, and the
// advice about the muted Mic depends on whether those are on or muted. An error of the source
// replaces the general advice, with "In Sources:" before it and a full stop after it.
test.each<[because: Missed['because'], names: string, more: object, title: string, text: string]>([
  ['muted', 'Mic', {}, "You're muted", 'Did you want to talk? Click to unmute.'],
  ['muted', 'Mic', { desk }, "You're muted", '“USB Desk” is on. Click to unmute your own microphone, too.'],
  [
    'muted',
    'Mic',
    { desk: { ...desk, muted: true } },
    "You're muted",
    '“USB Desk” is muted. Click to unmute only your own microphone.',
  ],
  [
    'muted',
    'Mic',
    { desk, daw: { ...daw, muted: true } },
    "You're muted",
    '“USB Desk” is on. “Voice” is muted. Click to unmute your own microphone, too.',
  ],
  ['muted', 'desk', { desk }, '“USB Desk” is muted', 'Nobody hears it. Click to unmute.'],
  [
    'solo',
    'desk',
    { desk, daw, Master: { ...open, solo: 'daw' } },
    'Only “Voice” is heard',
    'Its solo is on. Everybody else is silent until you clear it.',
  ],
  [
    'solo',
    'desk',
    { desk, daw: { ...daw, muted: true }, Master: { ...open, solo: 'daw' } },
    '“Voice” is muted, and nobody else is heard',
    'Its solo is on. Everybody else is silent until you clear it.',
  ],
  ['master-muted', 'desk', { desk }, 'Vero audio is muted', 'Viewers hear nothing. Click to unmute.'],
  ['fader', 'daw', { daw }, 'The fader of “Voice” is at the bottom', 'Nobody hears it. Raise it in the mixer.'],
  [
    'stopped',
    'desk',
    { desk },
    '“USB Desk” is not reaching the live broadcast',
    "“USB Desk” gives no sound. It may be muted on the device or in the computer's sound settings, or be the wrong input.",
  ],
  [
    'stopped',
    'Master desk',
    { desk },
    'No audio is reaching the live broadcast',
    "“USB Desk” gives no sound. It may be muted on the device or in the computer's sound settings, or be the wrong input.",
  ],
  [
    'stopped',
    'daw',
    { daw: { ...daw, error: 'Choose the DAW to connect' } },
    '“Voice” is not reaching the live broadcast',
    'In Sources: Choose the DAW to connect.',
  ],
])('%s %s', (because, names, more, title, text) => {
  // On Vero without a recording, so the texts speak of viewers alone.
  const state = { ...createDefaultStudioState(null), isVero: true };
  // The Mic is muted in each row, as none of them replaces it.
  const hearing = hearingOf({ channels: { Mic: muted, ...more } });
  // Only title and text are compared; other fields of the answer may differ.
  expect(missedWords({ matter: '', because, channels: names.split(' ') }, hearing, state)).toMatchObject({
    title,
    text,
  });
});

test.each([
  [{ isVero: true }, 'Viewers hear nothing.'],
  [{ isVero: true, isRecordingLocal: true }, 'Viewers and your recording hear nothing.'],
  [{ isRecordingLocal: true }, 'Your recording has no sound.'],
])('in %o, the notice about "Mute Vero" names who hears nothing', (show, silence) => {
  const state = { ...createDefaultStudioState(null), ...show };
  // The Mic itself is open, so the silence is put down to the Master by `because` alone.
  const missed = { matter: '', because: 'master-muted', channels: ['Mic'] } as const;
  expect(missedWords(missed, hearingOf({ channels: { Mic: open } }), state).text).toBe(`${silence} Click to unmute.`);
});
