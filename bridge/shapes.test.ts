import { expect, test } from 'vitest';
import { mainWindowBridge } from './mainWindow';

const { admission, app, perf, savedRtmp, updates } = mainWindowBridge;

test('a host never sees a session state that is neither true nor false', () => {
  expect(updates.members.reportSessionState.shape?.()).toEqual({
    isVero: false,
    isStartingVero: false,
    isRecording: false,
  });
});

test('an admission notice keeps five buttons and knows only its own actions and styles', () => {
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

test('a saved RTMP destination without a platform is a custom one, and its id is cut', () => {
  const hall = { name: 'Hall', rtmpUrl: 'rtmp://a/b', streamKey: 'k' };
  const saved = savedRtmp.members.save.shape?.(hall, 'i'.repeat(40));
  expect(saved?.input.platform).toBe('rtmp');
  expect(saved?.id).toHaveLength(32);
});

test('lists are always lists', () => {
  expect(perf.members.write.shape?.('one line')).toEqual({ lines: ['one line'] });
  expect(
    app.members.setExcludedFromCapture.shape?.(1 as unknown as boolean, 'screen:1' as unknown as string[]),
  ).toEqual({
    excluded: false,
    sourceIds: [],
  });
});
