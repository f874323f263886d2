import { expect, test } from 'vitest';
import type { ChannelMap } from '../channels';
import { hearingOf } from '../hearing.fixture';
import { whyUnheard } from './whyUnheard';

const open = { gain: 75, muted: false };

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
  const { channels: all } = hearingOf({
    channels: { Mic: open, Master: open, ...channels },
    talkback: talkback ?? null,
  });
  expect([whyUnheard(all, 'Mic', 'audience'), whyUnheard(all, 'Mic', 'guests')]).toEqual([fromAudience, fromGuests]);
});
