/*
 * Streams one camera at 1080p30 to a local destination that records it, and reports how the
 * sending went over a long run. Lost frames and the sender's processor time cover the same span,
 * so the two figures belong together. The status is read before the stream is stopped, and the
 * recording is opened only after the receiver has exited. Sound and picture are judged on the last
 * seconds, where a drift that builds up would be largest.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { addCamera, fakeCameras } from '../harness/cameras';
import { streamSignal } from '../harness/ffmpegStream';
import { analyze } from '../harness/media/analyze';
import { freePort, startDestination } from '../harness/media/server';
import { runtimeOf, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { percentile, processorSeconds } from './figures';
import { countLostFrames } from './lostFrames';

const FPS = 30;
/**
 * Ten minutes by default, which is 600 s; SOAK_MINUTES=60 gives 3600 s.
 */
const SECONDS = Number(process.env.SOAK_MINUTES ?? 10) * 60;
const JUDGED_SECONDS = 20;

test('stream by FFmpeg, beside the program', async ({ computer }) => {
  const [load] = loadavg();
  const { page } = await startSignedIn(computer, fakeCameras(1));
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await addCamera(page);
  await take(page);

  const received = join(computer.home, 'received.mkv');
  const { server, streamKey, process: receiver } = await startDestination(await freePort(), received);
  await streamSignal(page, `${server}/${streamKey}`, { width: 1920, height: 1080 });
  await sleep(4000);
  const sender = computer.processes().find(({ command }) => command.includes('/dev/fd/4'))?.id ?? 0;
  const usedBefore = processorSeconds([sender]);
  const lost = await runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
  const used = processorSeconds([sender]) - usedBefore;
  const status = await page.evaluate(() => window.varnelo?.stream?.status?.());
  // Listens before the stream is stopped: an exit that came earlier would be missed, and the test
  // would wait for it in vain.
  const closed = once(receiver, 'exit');
  const stoppedAt = performance.now();
  await page.evaluate(() => window.varnelo?.stream?.stop?.());
  const stopTook = performance.now() - stoppedAt;
  await closed;

  const end = join(computer.home, 'end.mkv');
  // Takes the last 20 s without encoding them again, so the analysis sees the pictures and the
  // sound as they were received.
  execFileSync('ffmpeg', ['-v', 'fatal', '-sseof', `-${JUDGED_SECONDS}`, '-i', received, '-c', 'copy', end]);
  const { offsetsMs, soundGapMs } = analyze(end);
  console.table({
    [`frames that the program lost in ${SECONDS} s`]: lost,
    'FFmpeg, cores': used / SECONDS,
    'pictures sent': status?.metrics.frame,
    'picture after sound at the end, median, ms': percentile(offsetsMs, 0.5),
    'longest gap in the sound, ms': Math.round(soundGapMs),
    'until it has ended, ms': Math.round(stopTook),
    'load of the computer before': load,
  });
});
