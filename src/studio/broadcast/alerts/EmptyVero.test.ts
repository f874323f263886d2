import { expect, test } from 'vitest';
import type { CameraSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { isTakeMissing } from './EmptyVero';

const hall = { id: 'hall', name: 'Hall', visible: true, x: 0, y: 0, w: 960, h: 540 } as CameraSource;
const away = { ...hall, id: 'away', visible: false };

test.each<[when: string, more: Partial<StudioState>, isOffered: boolean, isRoomClosed?: boolean]>([
  ['on air', { isVero: true }, true],
  ['in a recording', { isRecordingLocal: true }, true],
  ['in a closed session', { isVero: true }, false, true],
  [
    'and Preview lists only a guest of another scene',
    { isVero: true, cameraSources: [], remoteSources: [away] },
    false,
  ],
])('Vero is empty %s: TAKE is offered: %s', (_when, more, isOffered, isRoomClosed = false) => {
  const state = { ...createDefaultStudioState(null), cameraSources: [hall], ...more };
  expect(isTakeMissing(state, isRoomClosed)).toBe(isOffered);
});
