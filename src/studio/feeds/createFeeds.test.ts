/*
 * Checks which picture a source shows after its track changes, and when the intake of the old
 * track ends. The tests pass plain objects as tracks to `setTrack` and let a fake worker report
 * frames, so no real media is needed. Workers are listed in the order in which their intakes open,
 * so an index in `TestWorker.all` stands for a track.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createFeeds, shownFeed } from './createFeeds';

/** An intake's worker, which the test lets deliver pictures. */
class TestWorker {
  static all: TestWorker[] = [];
  onmessage: ((event: { data: object }) => void) | null = null;
  hasEnded = false;
  constructor() {
    TestWorker.all.push(this);
  }
  postMessage({ kind }: { kind: string }) {
    // Once set, this stays true, whatever messages follow.
    this.hasEnded ||= kind === 'end';
  }
  deliver(width: number) {
    this.onmessage?.({ data: { kind: 'frame', size: { width, height: 360 }, hasAlpha: false, sequence: 1 } });
  }
  addEventListener() {}
  terminate() {}
}

beforeEach(() => {
  TestWorker.all = [];
  vi.useFakeTimers();
  vi.stubGlobal('Worker', TestWorker);
});
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

/**
 * `setTrack` opens a feed only for a track that is `live`. Tracks are compared as objects, so two
 * calls with the same id would give two different tracks.
 */
const trackOf = (id: string) => ({ id, readyState: 'live' }) as MediaStreamTrack;

test('the page shows the last picture of a lost connection until another one delivers', () => {
  const store = createStore(createDefaultStudioState(null));
  const { sources, setTrack } = createFeeds({ store, notices: { showNoticeModal: () => {} }, addLog: () => {} });
  const shown = () => shownFeed(sources.getState().guest)?.size?.width;
  const ended = () => TestWorker.all.map(({ hasEnded }) => hasEnded);

  setTrack('guest', trackOf('first'));
  TestWorker.all[0]?.deliver(640);
  setTrack('guest', trackOf('empty'), { isContinued: true });
  setTrack('guest', trackOf('second'), { isContinued: true });
  // No feed refers to the empty track any more, so its intake has ended. The first one has to live
  // on, because its picture is still the `last` of the new feed.
  expect([shown(), ended()]).toEqual([640, [false, true, false]]);
  // The first size that a track reports clears `last`, and only then can the intake of the old
  // picture end.
  TestWorker.all[2]?.deliver(320);
  expect([shown(), ended()]).toEqual([320, [true, true, false]]);

  setTrack('guest', trackOf('third'), { isContinued: true });
  // Removing the source ends two intakes: the third, which has not delivered, and the second,
  // whose picture was still shown.
  setTrack('guest', null);
  expect([shown(), ended()]).toEqual([undefined, [true, true, true, true]]);
});

test('a source that changes to a track that another one shows has its picture at once', () => {
  const store = createStore(createDefaultStudioState(null));
  const { sources, setTrack } = createFeeds({ store, notices: { showNoticeModal: () => {} }, addLog: () => {} });
  const slides = trackOf('slides');
  setTrack('old window', trackOf('mail'));
  setTrack('slides', slides);
  TestWorker.all[0]?.deliver(640);
  TestWorker.all[1]?.deliver(320);

  // The new feed is copied from that of `slides` and already has a size, so no `last` is kept and
  // the intake of the mail ends.
  setTrack('old window', slides, { isContinued: true });
  // The size is the same as before, so this report changes no feed. The picture has to be there
  // without it.
  TestWorker.all[1]?.deliver(320);
  expect(shownFeed(sources.getState()['old window'])?.size?.width).toBe(320);
  expect(TestWorker.all.map(({ hasEnded }) => hasEnded)).toEqual([true, false]);
});

test('a window in place of another one is never shown elsewhere with the picture of the old one', () => {
  const store = createStore(createDefaultStudioState(null));
  const { sources, setTrack } = createFeeds({ store, notices: { showNoticeModal: () => {} }, addLog: () => {} });
  const slides = trackOf('slides');
  setTrack('window', trackOf('mail'));
  TestWorker.all[0]?.deliver(640);
  setTrack('window', slides, { isContinued: true });
  // The feed of `window` is copied here while its `last` is still the mail. `setTrack` has to
  // overwrite that field, or the copy would show the mail, too.
  setTrack('copy', slides);
  expect(['window', 'copy'].map((id) => shownFeed(sources.getState()[id])?.track.id)).toEqual(['mail', 'slides']);
});
