/*
 * Checks when TAKE is offered to an operator whose Vero is empty. Each row lays its changes over a
 * default state with one visible camera on Preview, and passes its audio channels separately,
 * because `isTakeMissing` takes them as a second argument.
 */
import { expect, test } from 'vitest';
import type { CameraSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { type Hearing, MASTER_BUS } from '../../sound';
import { createDefaultStudioState } from '../../studioState';
import { isTakeMissing } from './EmptyVero';

const hall = { id: 'hall', name: 'Hall', visible: true, x: 0, y: 0, w: 960, h: 540 } as CameraSource;
const away = { ...hall, id: 'away', visible: false };
const channel = { gain: 75, muted: false, isForTalk: false };
/**
 * It sends to no bus. The next row adds only a channel that sends to the master, and that alone
 * turns the answer from false to true.
 */
const Mic = { ...channel, sends: [] };
const daw = { ...channel, type: 'daw-audio', sends: [MASTER_BUS] };

test.each<[when: string, more: Partial<StudioState>, isOffered: boolean, channels?: object]>([
  ['on air', { isVero: true }, true],
  ['in a recording', { isRecordingLocal: true }, true],
  ['in a closed session', { isVero: true }, false, { Mic }],
  ['while the host sings through a DAW', { isVero: true }, true, { Mic, daw }],
  [
    'and Preview lists only a guest of another scene',
    { isVero: true, cameraSources: [], remoteSources: [away] },
    false,
  ],
])('Vero is empty %s: TAKE is offered: %s', (_when, more, isOffered, channels = {}) => {
  // `more` comes last, so that a row can also take the camera away.
  const state = { ...createDefaultStudioState(null), cameraSources: [hall], ...more };
  expect(isTakeMissing(state, channels as Hearing['channels'])).toBe(isOffered);
});
