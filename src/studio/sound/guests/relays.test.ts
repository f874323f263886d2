/*
 * Checks how the fields of a relay decide whether a guest or encoder is heard, shown or muted, and
 * how the mixer's channels follow them. The helpers build a minimal guest or encoder, and each
 * case overrides just the fields that matter to it. Most checks call pure functions, so the tests
 * share no changing state.
 */
import { expect, test } from 'vitest';
import {
  type GuestRecord,
  type GuestRelay,
  isRemoteCameraOff,
  isRemotePicturePaused,
  isRemotePreviewReady,
  isSilentAttendee,
} from '../../remote';
import type { ChannelMap, StudioAudioChannel } from '../channels';
import { isHostMuted, isRelayMuted } from './guestRelays';
import {
  activeGuestKeys,
  guestAudioChannelName,
  isRelayAudioActive,
  reconcileGuestAudioChannels,
} from './relayChannels';

const guest = (fields: Partial<GuestRecord> = {}): GuestRelay => ({
  id: 'ada',
  sourceType: 'mobile-device',
  contributionId: 'c1',
  guestName: 'Ada',
  ...fields,
});
/**
 * The name "X" must have no effect: guestAudioChannelName gives every RTMP input the one
 * RTMP_CHANNEL, here "OBS Audio". Two encoders therefore share a channel.
 */
const encoder = (id: string): GuestRelay => ({
  id,
  sourceType: 'external-rtmp',
  activated: true,
  audioChannelName: 'X',
});
const open = { gain: 75, muted: false };
const muted = { gain: 75, muted: true };
const onStage = { stage: 'program', contributorSelfMuted: false, remoteAudioMuted: false };

test.each<[string, Partial<GuestRecord>, boolean]>([
  ['who only listens', {}, false],
  ['with an open microphone', { webinarMicOpen: true }, true],
  ['who has just spoken', { hasMicSlot: true }, true],
  ['on the stage, known to be open', onStage, true],
  ['whom the server still holds', { ...onStage, remoteAudioMuted: true }, false],
  ['in a browser', { ...onStage, webClient: true }, false],
])('an attendee %s', (_who, fields, isHeard) => {
  const relay = guest({ webinarRole: 'attendee', stage: 'hidden', ...fields });
  // The three answers have to agree. Otherwise an attendee could have a channel in the mixer but
  // no bus on which to hear the others, or the reverse.
  const facts = [!isSilentAttendee(relay), isRelayAudioActive(relay), activeGuestKeys([relay]).length > 0];
  expect(facts).toEqual([isHeard, isHeard, isHeard]);
});

test('a guest who is not admitted is not heard', () => {
  expect(isRelayAudioActive(guest({ admissionStatus: 'pending' }))).toBe(false);
});

test('an invitation that nobody has taken is not heard', () => {
  // The explicit undefined values override the defaults of guest(). Without a contribution, only a
  // slot could make the relay active, and the slot of an invitation does not count.
  const invited = guest({ contributionId: undefined, guestName: undefined, slotId: 'invite:1' });
  expect([isRelayAudioActive(invited), guestAudioChannelName(invited)]).toEqual([false, 'Phone Camera Audio']);
});

/**
 * These three ownership fields mark a channel as created for a guest, so it may be removed with
 * them. Setting removable to true is enough to make it the operator's.
 */
const automatic: StudioAudioChannel = { gain: 40, muted: true, type: 'guest', ownership: 'external', removable: false };

test.each([
  ['goes with its only relay', automatic, ['one', 'two'], undefined],
  ['stays with its fader for the other relay', automatic, ['one'], { gain: 40, muted: true, sourceId: 'two' }],
  ['stays when the operator owns it', { ...automatic, removable: true }, ['one', 'two'], { removable: true }],
])('a channel %s', (_what, channel, ids, expected) => {
  // With "one" gone, "two" still claims the channel, so the fader at 40 and the mute stay and only
  // sourceId changes. With both gone, the channel goes too, unless the operator owns it.
  const left = reconcileGuestAudioChannels(
    [encoder('one'), encoder('two')].filter(({ id }) => !ids.includes(id)),
    { channels: { 'OBS Audio': channel }, restingChannels: {} },
  );
  expect(left.channels).toEqual(expected ? { 'OBS Audio': expect.objectContaining(expected) } : {});
});

// A picture that has stopped flowing does not by itself mean that the camera is off. The last two
// rows differ only in pausesPictureWhenOff: with it, a picture that still flows outweighs the
// reported mute.
test.each<[boolean, Partial<GuestRecord>, boolean]>([
  [false, { remoteVideoMuted: true }, true],
  [false, { videoFlowing: false }, false],
  [true, { videoFlowing: false }, false],
  [true, { videoFlowing: false, isPictureLost: true }, true],
  [true, { videoFlowing: false, contributorVideoMuted: true }, true],
  [true, { videoFlowing: true, contributorVideoMuted: true }, true],
  [true, { videoFlowing: true, contributorVideoMuted: true, pausesPictureWhenOff: true }, false],
])('name tiles %s, %j: the camera is off is %s', (nameOnly, fields, expected) => {
  expect(isRemoteCameraOff(guest(fields), { nameOnly })).toBe(expected);
});

// Undefined means that nothing can be concluded. The third row is 5000 - 1001 = 3999 ms after
// videoFlowingAt and teaches nothing; the fourth, at 4000 ms and with pausesPictureWhenOff already
// set, teaches that the picture does not pause.
test.each<[Partial<GuestRecord>, boolean, boolean | undefined]>([
  [{ videoFlowing: false }, true, true],
  [{ videoFlowing: false }, false, undefined],
  [{ videoFlowing: true, videoFlowingAt: 1001 }, true, undefined],
  [{ videoFlowing: true, videoFlowingAt: 1000, pausesPictureWhenOff: true }, true, false],
])('%j and muted %s at 5000 teaches that the picture pauses: %s', (fields, isMuted, expected) => {
  expect(isRemotePicturePaused(guest(fields), isMuted, 5000)).toBe(expected);
});

test('a preview needs an address, and its token', () => {
  const whepPreviewUrl = 'https://media.test/whep';
  const relays = [{}, { whepPreviewUrl }, { whepPreviewUrl, authorization: { token: 't' } }].map(guest);
  expect(relays.map(isRemotePreviewReady)).toEqual([false, false, true]);
});

// One open voice channel is enough for the host to be heard. A missing "connected" counts as
// connected, and only false closes the desk. The soloed film silences the Mic without carrying a
// voice itself. In a webinar the Master counts as well, and a gain of 2 is already silent.
test.each<[situation: string, channels: ChannelMap, system: 'studio' | 'varbinar', isMuted: boolean]>([
  ['the Mic is muted', { Mic: muted }, 'studio', true],
  ['the host speaks through a desk', { Mic: muted, Desk: { ...open, type: 'manual-external' } }, 'studio', false],
  [
    'the desk is unplugged',
    { Mic: muted, Desk: { ...open, type: 'manual-external', connected: false } },
    'studio',
    true,
  ],
  ['a film is soloed', { Mic: open, Film: open, Master: { ...open, solo: 'Film' } }, 'studio', true],
  ['Vero is muted in a webinar', { Mic: open, Master: muted }, 'varbinar', true],
  ['Vero is faded out in a webinar', { Mic: open, Master: { ...open, gain: 2 } }, 'varbinar', true],
])('when %s, guests read that the host is muted: %s', (_situation, channels, system, isMuted) => {
  expect(isHostMuted({ channels, system })).toBe(isMuted);
});

test('a muted encoder has the sign of a muted guest', () => {
  const relays = [encoder('one')];
  // An encoder cannot mute itself from afar, so the mute in the mixer alone decides here.
  expect([muted, open].map((channel) => isRelayMuted(relays, { 'OBS Audio': channel }, 'OBS Audio'))).toEqual([
    true,
    false,
  ]);
});
