import { expect, test } from 'vitest';
import type { CameraSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { hearingOf } from '../../sound/hearing.fixture';
import { createDefaultStudioState } from '../../studioState';
import { isTakeMissing } from './EmptyVero';

const hall = { id: 'hall', name: 'Hall', visible: true, x: 0, y: 0, w: 960, h: 540 } as CameraSource;
const away = { ...hall, id: 'away', visible: false };
const on = { gain: 75, muted: false };
const Mic = { ...on, isOnAir: false };

test.each<[when: string, more: Partial<StudioState>, isOffered: boolean]>([
  ['on air', { isVero: true }, true],
  ['in a recording', { isRecordingLocal: true }, true],
  ['in a closed session', { isVero: true, channels: { Mic } }, false],
  ['while the host sings through a DAW', { isVero: true, channels: { Mic, daw: { ...on, type: 'daw-audio' } } }, true],
  [
    'and Preview lists only a guest of another scene',
    { isVero: true, cameraSources: [], remoteSources: [away] },
    false,
  ],
])('Vero is empty %s: TAKE is offered: %s', (_when, more, isOffered) => {
  const state = { ...createDefaultStudioState(null), cameraSources: [hall], ...more };
  expect(isTakeMissing(state, hearingOf({ channels: more.channels ?? {} }).channels)).toBe(isOffered);
});
