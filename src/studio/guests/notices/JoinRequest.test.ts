/*
 * Pins down the exact sentence that the operator reads before approving somebody. Every test
 * builds a default state with one relay, ada, and varies what the sentence depends on: the screen
 * mode, the broadcast, the camera, the group, and what the operator has muted or held.
 */
import { expect, test } from 'vitest';
import type { RelayRecord } from '../../remote';
import { createDefaultStudioState } from '../../studioState';
import { effectOfApproval } from './JoinRequest';

// In the first row the group is off the air, yet the promise is immediate: whoever comes straight
// into the picture gets that sentence before the group is looked at. The hint about “On stage”
// needs both a dark camera and a group that is not heard.
test.each([
  { isCameraOff: false, isHeard: false, says: 'If you approve, viewers see and hear them immediately.' },
  {
    isCameraOff: true,
    isHeard: false,
    says: 'Their camera is off. Viewers see and hear them once you show them, or if it comes on within a minute. To let viewers only hear them, move them to “On stage”.',
  },
  {
    isCameraOff: true,
    isHeard: true,
    says: 'Their camera is off. If you approve, viewers hear them immediately, and see them once you show them, or if it comes on within a minute.',
  },
])('on one screen, on air, camera off: $isCameraOff, group on air: $isHeard', ({ isCameraOff, isHeard, says }) => {
  const relays = [{ id: 'ada', contributionId: 'ada', contributorVideoMuted: isCameraOff } as RelayRecord];
  const state = { ...createDefaultStudioState(null), isVero: true, studioScreenMode: 'single', relays } as const;
  expect(effectOfApproval(state, 'ada', isHeard)).toBe(says);
});

// With two screens, approval alone does not put anybody on the viewers' canvas, so the picture
// waits for the take, and the minute for the camera is not mentioned.
test.each([
  { isHeard: true, says: 'Viewers hear them once you are on air, and see them once you take them to Vero.' },
  { isHeard: false, says: 'Viewers see and hear them once you take them to Vero.' },
  {
    isHeard: false,
    isCameraOff: true,
    isVero: true,
    says: 'Their camera is off. Viewers see and hear them once you take them to Vero. To let viewers only hear them, move them to “On stage”.',
  },
])('on two screens, on air: $isVero, camera off: $isCameraOff, group on air: $isHeard', (given) => {
  const { isHeard, isCameraOff = false, isVero = false, says } = given;
  const relays = [{ id: 'ada', contributionId: 'ada', contributorVideoMuted: isCameraOff } as RelayRecord];
  expect(effectOfApproval({ ...createDefaultStudioState(null), isVero, relays }, 'ada', isHeard)).toBe(says);
});

// The group counts as heard here, but without a show a webinar ignores that, so sound and picture
// are promised together.
test('the audience of a webinar does not wait for a broadcast', () => {
  const relays = [{ id: 'ada', contributionId: 'ada', webinarRole: 'speaker' } as RelayRecord];
  const state = { ...createDefaultStudioState(null), system: 'varbinar', studioScreenMode: 'single', relays } as const;
  expect(effectOfApproval(state, 'ada', true)).toBe('Viewers see and hear them once you show them.');
});

// A hold is checked before the camera and the group. Either video flag replaces the promise of a
// picture, while a mute alone keeps it.
test.each<[Partial<RelayRecord>, string]>([
  [{ remoteAudioMuted: true }, 'If you approve, they come in muted, and viewers see them immediately.'],
  [{ remoteVideoMuted: true }, 'If you approve, they come in without their camera.'],
  [{ remoteAudioMuted: true, isCameraHeld: true }, 'If you approve, they come in muted and without their camera.'],
])('whom the host holds back at the door by %o', (held, says) => {
  const relays = [{ id: 'ada', contributionId: 'ada', ...held } as RelayRecord];
  const state = { ...createDefaultStudioState(null), isVero: true, studioScreenMode: 'single', relays } as const;
  expect(effectOfApproval(state, 'ada', true)).toBe(says);
});

// A fader at 2 counts as silent although it is not muted. Silence removes both the minute for the
// camera and the hint about “On stage”.
test.each([
  ['muted', { gain: 75, muted: true }],
  ['faded out', { gain: 2, muted: false }],
])('while Vero is %s, nobody comes into the picture by themselves, even with their camera', (_how, Master) => {
  const relays = [{ id: 'ada', contributionId: 'ada', contributorVideoMuted: true } as RelayRecord];
  const state = { ...createDefaultStudioState(null), isVero: true, studioScreenMode: 'single', relays } as const;
  const effect = (isHeard: boolean) => effectOfApproval({ ...state, channels: { Master } }, 'ada', isHeard);
  expect(effect(false)).toBe('Their camera is off. Viewers see and hear them once you show them.');
  // Who was on air before keeps their group.
  expect(effect(true)).toBe(
    'Their camera is off. Viewers hear them once you unmute Vero, and see them once you show them.',
  );
});
