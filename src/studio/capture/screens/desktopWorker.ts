/** A worker that turns the pictures of the capture helper into the frames of a track, off the page's thread. */

import type { Size } from '../../composition';
import { readPictures } from './pictureStream';

export type DesktopJob = { address: string; frames: WritableStream<VideoFrame> };
/**
 * A missing failure means that the pictures simply ran out.
 */
export type DesktopNews = { kind: 'started'; picture: Size } | { kind: 'ended'; failure?: string };

const tell = (news: DesktopNews) => postMessage(news);

const run = async ({ address, frames }: DesktopJob) => {
  const { ok, status, body } = await fetch(address, { cache: 'no-store' });
  if (!ok || !body) throw new Error(`The capture helper refused with status ${status}.`);
  const writer = frames.getWriter();
  let hasStarted = false;
  for await (const { width, height, pixels } of readPictures(body)) {
    // Frames count in microseconds and the clock in milliseconds: 1234.5678 ms becomes 1234568.
    const timestamp = Math.round(performance.now() * 1000);
    // Waiting for each write keeps the next picture unread until the track has taken this one.
    await writer.write(new VideoFrame(pixels, { format: 'RGBX', codedWidth: width, codedHeight: height, timestamp }));
    // Told only after the first write, so the page gets its capture once a picture is there.
    if (!hasStarted) tell({ kind: 'started', picture: { width, height } });
    hasStarted = true;
  }
};

// A rejected promise would not reach the page's onerror, so failures are sent as news.
addEventListener('message', ({ data }: MessageEvent<DesktopJob>) =>
  run(data).then(
    () => tell({ kind: 'ended' }),
    (error: unknown) => tell({ kind: 'ended', failure: error instanceof Error ? error.message : String(error) }),
  ),
);
