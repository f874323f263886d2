/*
 * Pins the order in which phaseOf weighs the state: a running recording comes before an unfinished
 * file, and that before the armed switch, which does not count for the system "varbinar".
 */
import { expect, test } from 'vitest';
import { createDefaultStudioState } from '../studioState';
import { phaseOf } from './RecordButton';

test.each([
  ['idle', {}],
  ['armed', { recordLocally: true }],
  ['idle', { recordLocally: true, system: 'varbinar' as const }],
  ['saving', { recordLocally: true, recordingsToSave: 1 }],
  ['starting', { recordingsToSave: 1, isRecordingLocal: true }],
  ['recording', { recordingsToSave: 1, isRecordingLocal: true, recordingStartedAt: 5 }],
])('REC says "%s" for %o', (phase, fields) => {
  expect(phaseOf({ ...createDefaultStudioState(null), ...fields })).toBe(phase);
});
