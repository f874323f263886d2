import { showLife } from '../../../workerLife';
import { clockSince } from './frameGrid';
import type { ToPacer } from './messages';

/**
 * The outlet's last step: it writes each frame into its track when the frame is due, because an encoder that gets two
 * at once drops one. It touches no pixels, so that it is on time: on a busy computer, a thread that copies pictures has
 * to wait, while one that only sleeps is woken at once.
 */

/** The browser may fire a longer timer up to 8 ms late. */
const LONGEST_EXACT_TIMER_MS = 30;

const tracks = new Map<number, { take: (frame: VideoFrame) => void; end: () => void }>();

const openTrack = ({ id, frames, epoch }: Extract<ToPacer, { kind: 'track' }>) => {
  const now = clockSince(epoch);
  const writer = frames.getWriter();
  const waiting: VideoFrame[] = [];

  const writeDue = () => {
    const [frame] = waiting;
    if (!frame) return;
    const waitMs = frame.timestamp / 1000 - now();
    if (waitMs >= 1) return void setTimeout(writeDue, Math.min(waitMs, LONGEST_EXACT_TIMER_MS));
    waiting.shift();
    writer.write(frame).catch(() => frame.close());
    writeDue();
  };
  tracks.set(id, {
    take: (frame) => {
      if (waiting.push(frame) === 1) writeDue();
    },
    end: () => {
      writer.close().catch(() => {});
      tracks.delete(id);
    },
  });
};

self.onmessage = ({ data }: MessageEvent<ToPacer>) => {
  if (data.kind === 'track') return openTrack(data);
  const { id, port } = data;
  port.onmessage = ({ data: frame }: MessageEvent<VideoFrame | 'end'>) => {
    if (frame !== 'end') return tracks.get(id)?.take(frame);
    tracks.get(id)?.end();
    port.close();
  };
};
showLife();
