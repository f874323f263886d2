import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createNotices } from './notices';
import type { StudioState } from './state';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('on air, a notice about something finished closes by itself; a failure or a newer notice stays', () => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), isVero: true });
  const { showNoticeModal } = createNotices(store);
  const title = () => store.getState().noticeModal?.title;
  const saved = { title: 'Recording saved', text: 'show.mp4', isDone: true };
  showNoticeModal(saved);
  vi.advanceTimersByTime(14_000);
  expect(title()).toBe('Recording saved');
  vi.advanceTimersByTime(2000);
  expect(title()).toBeUndefined();

  showNoticeModal(saved);
  vi.advanceTimersByTime(5000);
  showNoticeModal({ title: 'Clip failed', text: 'No room.' });
  vi.advanceTimersByTime(60_000);
  expect(title()).toBe('Clip failed');
});
