/*
 * Tests the `shape` functions of several bridge members, which turn a caller's arguments into the
 * object that is sent. They are called directly, without a host, and mostly with missing,
 * excessive or wrongly typed input.
 */
import { expect, test } from 'vitest';
import { mainWindowBridge } from './mainWindow';

const { admission, app, perf, savedRtmp, updates } = mainWindowBridge;

test('each session state is true or false when it reaches the host', () => {
  // If the member had no `shape`, the optional call would give `undefined` and the test would
  // fail.
  expect(updates.members.reportSessionState.shape?.()).toEqual({
    isVero: false,
    isStartingVero: false,
    isRecording: false,
  });
});

test('an admission notice has at most five buttons, with known actions and styles', () => {
  // Neither "reject" nor "warning" survives: the expected result has "approve" and "success" in
  // their place.
  const button = { label: 'x'.repeat(60), action: 'reject', style: 'warning', ids: ['a'] };
  const notice = admission.members.notify.shape?.({
    ids: Array(60).fill('id'),
    title: 't',
    body: 'b',
    buttons: Array(7).fill(button),
  });
  expect(notice?.ids).toHaveLength(50);
  expect(notice?.buttons).toHaveLength(5);
  expect(notice?.buttons[0]).toEqual({ label: 'x'.repeat(40), action: 'approve', style: 'success', ids: ['a'] });
});

test('a saved RTMP destination without a platform is a custom one, and its id is shortened', () => {
  const hall = { name: 'Hall', rtmpUrl: 'rtmp://a/b', streamKey: 'k' };
  const saved = savedRtmp.members.save.shape?.(hall, 'i'.repeat(40));
  expect(saved?.input.platform).toBe('rtmp');
  expect(saved?.id).toHaveLength(32);
});

test('invalid lists become empty lists', () => {
  expect(perf.members.write.shape?.('one line')).toEqual({ lines: ['one line'] });
  // The casts get wrong types past the compiler. The truthy 1 still gives false, and the bare text
  // is dropped, not wrapped as in `perf`.
  expect(
    app.members.setExcludedFromCapture.shape?.(1 as unknown as boolean, 'screen:1' as unknown as string[]),
  ).toEqual({
    excluded: false,
    sourceIds: [],
  });
});
