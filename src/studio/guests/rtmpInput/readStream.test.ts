/*
 * Checks with a fake worker and fake tracks when `readStream` hands over the sound track, and when
 * it stops that track.
 */
import { expect, test, vi } from 'vitest';
import type { FromReader } from './messages';
import { readStream } from './readStream';

test('the sound of an encoder begins with the first sample, and ends when it stops sending', () => {
  let tell = (_news: FromReader) => {};
  class FakeWorker extends EventTarget {
    onmessage = ({ data: _ }: { data: FromReader }) => {};
    /**
     * The job is posted after `readStream` has set its handlers, so from here on `tell` reaches
     * the real `onmessage`.
     */
    postMessage = () => {
      tell = (data) => this.onmessage({ data });
    };
    terminate = () => {};
  }
  class FakeTrack {
    readyState = 'live';
    stop = () => {
      this.readyState = 'ended';
    };
  }
  vi.stubGlobal('Worker', FakeWorker);
  vi.stubGlobal('MediaStreamTrackGenerator', FakeTrack);
  const attempt = new AbortController();
  const sounds: MediaStreamTrack[] = [];
  readStream({
    address: 'http://server/live',
    signal: attempt.signal,
    // Stands in for a caller that gives up at once: the abort is what stops the sound track.
    lost: () => attempt.abort(),
    onPicture: () => {},
    onSound: (track) => sounds.push(track),
    onUnreadable: () => {},
  }).catch(() => {});

  tell({ kind: 'open' });
  expect(sounds).toEqual([]);
  tell({ kind: 'sound' });
  expect(sounds).toMatchObject([{ readyState: 'live' }]);
  tell({ kind: 'ended', reason: 'over' });
  expect(sounds).toMatchObject([{ readyState: 'ended' }]);
  vi.unstubAllGlobals();
});
