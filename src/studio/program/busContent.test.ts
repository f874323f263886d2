/*
 * Checks when chat messages may be drawn into the picture, with one message and different
 * broadcast states. They stay through a recovery and after a lost connection, and go once the
 * operator ends the show.
 */
import { expect, test } from 'vitest';
import type { RecoveryBanner, StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { chatInPicture } from './busContent';

const recovering: RecoveryBanner = { phase: 'recovering', message: '' };

// The last row shows that a running recording alone does not bring the messages back.
test.each<[string, Partial<StudioState>, string[]]>([
  ['on air', { isVero: true }, ['Goal!']],
  ['the line is away', { recoveryBanner: recovering }, ['Goal!']],
  ['lost for good, and it goes on in the room', { veroEndReason: 'INGEST_CONNECTION_LOST' }, ['Goal!']],
  ['ended', { veroEndReason: 'USER_STOPPED' }, []],
  ['ended, and the next event is recorded', { veroEndReason: 'USER_STOPPED', isRecordingLocal: true }, []],
])('the chat in the picture belongs to its show: %s', (_, fields, expected) => {
  const chatData = [{ type: 'comment', value: 'Goal!' }] as StudioState['chatData'];
  const lines = chatInPicture({ ...createDefaultStudioState(null), chatData, ...fields });
  expect(lines.map(({ text }) => text)).toEqual(expected);
});
