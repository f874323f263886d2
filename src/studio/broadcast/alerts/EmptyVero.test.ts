import { expect, test } from 'vitest';
import { type CameraSource, cloneComposition } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { isEmptyByMistake } from './EmptyVero';

const start = createDefaultStudioState(null);
const hall = { id: 'hall', name: 'Hall', visible: true, x: 0, y: 0, w: 960, h: 540 } as CameraSource;
const closed = { channels: { Master: { gain: 75, muted: true } } };

test.each<[when: string, more: Partial<StudioState>, isOffered: boolean]>([
  ['on air', { isVero: true }, true],
  ['in a recording', { isRecordingLocal: true }, true],
  ['in a closed session, with Vero muted', { isVero: true, ...closed }, false],
])('Vero is empty and the hall is on Preview %s: TAKE is offered: %s', (_when, more, isOffered) => {
  const state = { ...start, studioScreenMode: 'studio' as const, cameraSources: [hall], ...more };
  expect(isEmptyByMistake(state, cloneComposition(start))).toBe(isOffered);
});
