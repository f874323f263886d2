import { expect, test } from 'vitest';
import type { CameraSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { isTakeMissing } from './EmptyVero';

const hall = { id: 'hall', name: 'Hall', visible: true, x: 0, y: 0, w: 960, h: 540 } as CameraSource;
const away = { ...hall, id: 'away', visible: false };
const closed = { channels: { Master: { gain: 75, muted: true } } };
const fadedOut = { channels: { Master: { gain: 2, muted: false } } };

test.each<[when: string, more: Partial<StudioState>, isOffered: boolean]>([
  ['on air', { isVero: true }, true],
  ['in a recording', { isRecordingLocal: true }, true],
  ['in a closed session, with Vero muted', { isVero: true, ...closed }, false],
  ['… or faded out', { isVero: true, ...fadedOut }, false],
  [
    'and Preview lists only a guest of another scene',
    { isVero: true, cameraSources: [], remoteSources: [away] },
    false,
  ],
])('Vero is empty %s: TAKE is offered: %s', (_when, more, isOffered) => {
  expect(isTakeMissing({ ...createDefaultStudioState(null), cameraSources: [hall], ...more })).toBe(isOffered);
});
