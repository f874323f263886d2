/*
 * Checks two answers about sound: why listeners miss the Mic, and whether viewers hear the room at
 * all. Each table row describes channels, `hearingOf` turns them into a hearing, and the function
 * under test reads its channels.
 */
import { expect, test } from 'vitest';
import type { ChannelMap } from '../channels';
import { hearingOf } from '../hearing.fixture';
import { isRoomHeard } from './roomHeard';
import { whyUnheard } from './whyUnheard';

const open = { gain: 75, muted: false };

// The last two columns are the reasons for the audience and for guests. They differ for the
// Master's mute and fader and for routing, which `whyUnheard` checks only for the audience.
test.each<[string, ChannelMap, string | undefined, string | undefined, talkback?: string]>([
  ['nothing', {}, undefined, undefined],
  ['its mute', { Mic: { ...open, muted: true } }, 'muted', 'muted'],
  ['a solo elsewhere', { Master: { ...open, solo: 'Music' } }, 'solo', 'solo'],
  ['its fader', { Mic: { ...open, gain: 0 } }, 'fader', 'fader'],
  ['its fader, a little above the lowest position', { Mic: { ...open, gain: 4 } }, 'fader', 'fader'],
  ['nothing, as soft music,', { Mic: { ...open, gain: 25 } }, undefined, undefined],
  ['its routing', { Mic: { ...open, isOnAir: false } }, 'routing', undefined],
  ['a muted Master', { Master: { ...open, muted: true } }, 'master-muted', undefined],
  ["the Master's fader", { Master: { ...open, gain: 0 } }, 'master-fader', undefined],
  // The operator holds "Talk".
  ['no mute for its group', { Mic: { ...open, muted: true } }, undefined, undefined, 'backstage'],
])('%s keeps the Mic from the audience, or from guests', (_what, channels, fromAudience, fromGuests, talkback) => {
  // A row replaces a whole channel entry, so it spreads `open` again: `{ ...open, gain: 4 }` stays
  // unmuted, and the Master keeps its default.
  const { channels: all } = hearingOf({
    channels: { Mic: open, Master: open, ...channels },
    talkback: talkback ?? null,
  });
  expect([whyUnheard(all, 'Mic', 'audience'), whyUnheard(all, 'Mic', 'guests')]).toEqual([fromAudience, fromGuests]);
});

/**
 * The gain stays at 75, so only the mute can silence these channels.
 */
const muted = { gain: 75, muted: true };
// A DAW counts as the room even beside a muted Mic, while a film does not. A muted Master
// outweighs an open Mic.
test.each<[what: string, ChannelMap, hasMicrophone: boolean, isHeard: boolean]>([
  ['an open Mic', { Mic: open }, true, true],
  ['a Mic without a device', { Mic: open }, false, false],
  ['a Mic whose device has failed', { Mic: { ...open, error: 'Gone' } }, true, false],
  ['only muted microphones', { Mic: muted, Choir: { ...muted, type: 'audio-interface' } }, true, false],
  ['an open input beside a muted Mic', { Mic: muted, Choir: { ...open, type: 'audio-interface' } }, true, true],
  ['an unplugged input', { Choir: { ...open, type: 'audio-interface', connected: false } }, true, false],
  ['the sound of a DAW', { Mic: muted, Live: { ...open, type: 'daw-audio' } }, true, true],
  ['only a film', { Mic: muted, Film: { ...open, type: 'media-audio' } }, true, false],
  ['a muted Vero', { Master: muted, Mic: open }, true, false],
])('with %s, viewers hear the room or not', (_what, channels, hasMicrophone, isHeard) => {
  expect(isRoomHeard(hearingOf({ channels }).channels, hasMicrophone)).toBe(isHeard);
});
