/*
 * Checks when the host is told that viewers cannot hear a guest, and which tip comes with it. Each
 * row changes the groups, the studio state or the record of one guest, Ben. The test builds his
 * channel from the relays, derives the hearing from that channel and the groups, and compares the
 * resulting notice.
 */
import { expect, test } from 'vitest';
import type { GuestRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { type GuestGroupState, normalizeGuestGroups } from '../guests/guestGroups';
import { reconcileGuestAudioChannels } from '../guests/relayChannels';
import { hearingOf } from '../hearing.fixture';
import { unheardGuests } from './unheardGuests';

/**
 * The defaults make a guest whom the host hears while he is off stage, so a row gives only what
 * differs; `fields` is spread last and wins.
 */
const guest = (id: string, fields: Partial<GuestRecord> = {}) =>
  ({
    id: `production:${id}`,
    contributionId: id,
    guestName: id,
    audioChannelName: `guest:${id}`,
    sourceType: 'mobile-device',
    admissionStatus: 'approved',
    status: 'receiving',
    stage: 'hidden',
    ...fields,
  }) as GuestRecord;

type Given = { groups?: Partial<GuestGroupState>; state?: Partial<StudioState>; ben?: Partial<GuestRecord> };
const ON_STAGE = { assigned: { 'guest:Ben': 'stage' } };
const BEN = 'Viewers do not hear Ben.';

test.each<[string, Given, string | undefined, string?]>([
  ['waits backstage', {}, BEN, 'Press TAKE with them on Preview, or move them to “On stage”.'],
  [
    'waits backstage of one screen',
    { state: { studioScreenMode: 'single' } },
    BEN,
    'Show them, or move them to “On stage”.',
  ],
  ['is on stage', { groups: ON_STAGE }, undefined],
  [
    'is in a group that is off the air',
    { groups: { ...ON_STAGE, onAir: { stage: false } } },
    BEN,
    'Their group is set to “NOT VERO”.',
  ],
  [
    'was taken off alone',
    { groups: { ...ON_STAGE, exceptions: { 'guest:Ben': { master: false } } } },
    BEN,
    '“Broadcast” is off for them.',
  ],
  [
    'is missing in a recording',
    { state: { isVero: false, isRecordingLocal: true } },
    'Your recording has no sound from Ben.',
  ],
  ['has muted himself', { ben: { contributorSelfMuted: true } }, undefined],
  ['waits at the door', { ben: { admissionStatus: 'pending' } }, undefined],
  ['waits in a webinar', { state: { system: 'varbinar' } }, undefined],
  ['is in the show of another Studio', { state: { remoteProduction: { id: 'p', isLeading: false } } }, undefined],
  ['is here before the show', { state: { isVero: false } }, undefined],
])('who %s', (_who, given, text, tip) => {
  const relays = [guest('Ben', given.ben)];
  // `isVero` comes before the row's state, so that a row can switch the broadcast off.
  const start = { ...createDefaultStudioState(null), isVero: true, ...given.state, relays };
  const state = { ...start, ...reconcileGuestAudioChannels(relays, start) };
  // Rows without `groups` pass undefined here, and Ben then counts as backstage, as the tip of the
  // first row shows.
  const groups = normalizeGuestGroups(given.groups);
  const told = unheardGuests({ state, hearing: hearingOf({ ...state, groups }), groups });
  // Without a notice, `told` is undefined, so the rows that expect undefined demand that there is
  // none at all.
  expect(told?.text).toBe(text);
  if (tip) expect(told?.tip).toBe(tip);
});
