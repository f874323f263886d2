/*
 * Checks how presses turn into usage events, without running any area's action. The table feeds
 * `meaningOf` a press, its answer and the changes it left in the state, and compares the resulting
 * name and details. A separate test covers presses heard before their answer, which are looked up
 * differently.
 */
import { expect, test } from 'vitest';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { meaningOf } from './presses';

/**
 * The common state before each press. Rows do not change it: their differences are spread over a
 * copy.
 */
const state = createDefaultStudioState(null);
/**
 * The default state has no camera with this id, so a toggle means something only in the row that
 * puts this one into the state after.
 */
const camera = { id: 'one', name: 'One', deviceId: '', x: 0, y: 0, w: 1, h: 1, visible: true };
/**
 * Has no `platform`, so the expected code must come from the address alone.
 */
const rtmp = (rtmpUrl: string) => ({
  id: 'one',
  name: 'Hall',
  type: 'rtmp',
  enabled: true,
  rtmpUrl,
  streamKey: 'secret',
});

/**
 * `after` holds only the fields that differ from the default state. An `undefined` meaning says
 * that the press is no event.
 */
type Case = [press: string, given: unknown[], answer: unknown, after: object, meaning: unknown];
// Several presses appear twice, once without an effect and once with one, to show that the effect
// makes the event and not the press.
test.each<Case>([
  ['program.setStudioScreenMode', [state.studioScreenMode], undefined, {}, undefined],
  ['program.setStudioScreenMode', ['single'], undefined, {}, ['mode.switched', { mode: 'single' }]],
  ['program.takeProgram', ['fade'], undefined, {}, undefined],
  ['program.takeProgram', ['fade'], undefined, { programTakeEpoch: 1 }, ['program.take', { type: 'fade' }]],
  ['canvas.toggleCamera', ['one'], undefined, {}, undefined],
  [
    'canvas.toggleCamera',
    ['one'],
    undefined,
    { cameraSources: [{ ...camera, visible: false }] },
    ['source.toggled', { kind: 'camera', on: false }],
  ],
  ['canvas.undoCanvas', [], false, {}, undefined],
  ['recording.saveReplayClip', [], false, {}, undefined],
  ['recording.captureSnapshot', [], true, {}, ['snapshot.captured', {}]],
  ['chat.sendChatMessage', ['Hello'], { ok: false, message: '' }, {}, undefined],
  ['chat.sendChatMessage', ['Hello'], { ok: true }, {}, ['comment.sent', {}]],
  ['sound.updateChannel', ['Master', { gain: 3 }], undefined, {}, undefined],
  [
    'sound.updateChannel',
    ['Master', { muted: true }],
    undefined,
    {},
    ['audio.muteToggled', { muted: true, type: 'master' }],
  ],
  ['destinations.addRtmpDestination', [], undefined, {}, undefined],
  ...[
    ['rtmps://live.fbcdn.example/app', 'facebook'],
    ['rtmp://studio.example/live', 'custom'],
    ['no address', 'custom'],
  ].map(
    ([address = '', platform]): Case => [
      'destinations.addRtmpDestination',
      [],
      undefined,
      { destinations: [rtmp(address)] },
      ['destination.added', { platform }],
    ],
  ),
  ['guests.createRemoteCameraSlot', [], undefined, {}, undefined],
  [
    'guests.createRemoteCameraSlot',
    [{ invitee: 'ana' }],
    { id: 'one' },
    {},
    ['guest.invited', { role: 'guest', autoApprove: false, named: true }],
  ],
  ['webinar.copyInvite', [], undefined, {}, undefined],
  [
    'webinar.copyInvite',
    [],
    undefined,
    { relays: [{ inviteWebinarRole: 'attendee' }] },
    ['webinar.invited', { role: 'attendee', autoApprove: false, named: false }],
  ],
  ['settingsDialog.openSettings', [], undefined, {}, ['settings.opened', { section: 'default' }]],
  ['broadcast.toggleVero', [], undefined, {}, undefined],
])('%s with %j, answered %j, leaves %j and means %j', (press, given, answer, after, meaning) => {
  const [areaName = '', action = ''] = press.split('.');
  // `answered` is set in every row, even around an `undefined` answer, so only the results are
  // searched. That is why "broadcast.toggleVero" means nothing in the table.
  const heard = meaningOf({ areaName, action, given, before: state, answered: { answer } }, {
    ...state,
    ...after,
  } as StudioState);
  // The `&&` lets `undefined` through, so that it can be compared with the expected meaning.
  expect(heard && [heard.name, heard.props]).toEqual(meaning);
});

test('the request for a broadcast counts when the button is pressed, not when it is on air', () => {
  // Leaves out `answered`, which sends the lookup to the wishes.
  const press = { areaName: 'broadcast', action: 'toggleVero', given: [] };
  expect(meaningOf({ ...press, before: state }, state)?.name).toBe('vero.requested');
  // The state after is the same in both calls, so only the state before can make the difference.
  expect(meaningOf({ ...press, before: { ...state, isVero: true } }, state)?.name).toBe('vero.stopRequested');
});
