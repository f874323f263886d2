/*
 * Checks, row by row, which words the status label gives for a stage, for sound that reaches
 * viewers and for a guest's own mute.
 */
import { expect, test } from 'vitest';
import type { RelayRecord } from '../../remote';
import { relayStatusLabel } from './relayStatusLabel';

// Rows leave out hasViewers and contributorSelfMuted when they have the usual values, true and
// false, which the test fills in.
test.each([
  { stage: 'program', isHeard: true, says: 'On Vero' },
  { stage: 'program', isHeard: false, says: 'On Vero, not heard' },
  { stage: 'program', isHeard: false, hasViewers: false, says: 'On Vero' },
  { stage: 'preview', isHeard: false, says: 'In Preview' },
  { stage: 'preview', isHeard: true, says: 'Heard, not in the picture' },
  { stage: 'preview', isHeard: true, hasViewers: false, says: 'In Preview' },
  { stage: 'hidden', isHeard: true, says: 'Heard, not in the picture' },
  { stage: 'hidden', isHeard: false, says: 'Backstage' },
  { stage: 'program', isHeard: true, contributorSelfMuted: true, says: 'On Vero, not heard' },
  { stage: 'hidden', isHeard: true, contributorSelfMuted: true, says: 'Muted, not in the picture' },
  { stage: 'hidden', isHeard: false, contributorSelfMuted: true, says: 'Backstage' },
])('on $stage, heard by viewers: $isHeard, the card says "$says"', (given) => {
  const { stage, isHeard, hasViewers = true, contributorSelfMuted = false, says } = given;
  // These values get past the earlier answers about admission and connection, so stage and sound
  // alone decide. 'Backstage', for one, needs subscribeStatus to be 'connected'.
  const ready = { admissionStatus: 'approved', subscribeStatus: 'connected', status: 'receiving' } as const;
  // The cast allows a record with just the fields that the label reads here.
  const relay = { ...ready, contributorSelfMuted } as RelayRecord;
  expect(relayStatusLabel(relay, { stage, isHeard, hasViewers })).toBe(says);
});
