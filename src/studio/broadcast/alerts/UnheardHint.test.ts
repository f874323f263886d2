/*
 * Checks the words for an unheard voice: first the operator's own microphone, then another
 * channel, which is named in the title.
 */
import { expect, test } from 'vitest';
import { wordsFor } from './UnheardHint';

/**
 * With neither type nor label, this channel adds no sentence to the Mic's hint, whereas `desk`
 * does.
 */
const open = { gain: 75, muted: false, ownBus: null, sends: ['master'], isForTalk: false };
const desk = { ...open, type: 'manual-external', label: 'USB Desk' };

test.each([
  ['Mic', 'muted', open, "You're muted", 'Did you want to talk? Click to unmute.'],
  ['Mic', 'muted', desk, "You're muted", '“USB Desk” is on. Click to unmute your own microphone, too.'],
  [
    'Mic',
    'muted',
    { ...desk, muted: true },
    "You're muted",
    '“USB Desk” is muted. Click to unmute only your own microphone.',
  ],
  ['desk', 'muted', desk, '“USB Desk” is muted', 'Somebody is speaking there. Click to unmute.'],
  ['desk', 'fader', desk, 'The fader of “USB Desk” is at the bottom', 'Nobody hears it. Raise it in the mixer.'],
] as const)('%s: %s', (channel, because, other, title, text) => {
  const channels = { Mic: { ...open, muted: true }, desk: other };
  // Only title and text are compared; the button's `key` is left out.
  expect(wordsFor({ channel, because }, channels)).toMatchObject({ title, text });
});
