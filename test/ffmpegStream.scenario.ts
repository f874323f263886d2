/*
 * Drives FFmpeg streaming from the page's own interface and checks each way in which a stream can
 * finish. A first stream goes to a local receiver that writes a file, which is measured for sync
 * and lost pictures once the receiver has exited. The same page then starts a placeholder stream,
 * replaces it with a broadcast, and finally streams again while the host process is killed. The
 * order matters, because each step begins from the state that the one before has left.
 */
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { addRtmpServer, endVero, goVero } from './harness/broadcast';
import { streamSignal } from './harness/ffmpegStream';
import { analyze } from './harness/media/analyze';
import { freePort, startDestination } from './harness/media/server';
import { runtimeOf } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('a page streams by FFmpeg, in sync, until it ends, goes live or dies', async ({ computer }) => {
  const { page, studio } = await startSignedIn(computer);
  const receive = async (name: string) => {
    const file = join(computer.home, `${name}.flv`);
    const { server, streamKey, process } = await startDestination(await freePort(), file);
    onTestFinished(() => void process.kill('SIGKILL'));
    // The exit is listened for at once, so a receiver that closes before the test awaits it is not
    // missed.
    return { file, address: `${server}/${streamKey}`, closed: once(process, 'exit') };
  };
  const senders = () => computer.processes().filter(({ command }) => command.includes('/dev/fd/4'));
  const start = (ingestUrl: string) =>
    page.evaluate((address) => window.varnelo?.stream?.start?.({ ingestUrl: address }), ingestUrl);
  const stop = () => page.evaluate(() => window.varnelo?.stream?.stop?.());

  const signal = await receive('signal');
  await streamSignal(page, signal.address, { width: 640, height: 360 });
  const sent = () => page.evaluate(async () => (await window.varnelo?.stream?.status?.())?.metrics.frame ?? 0);
  await eventually(sent, (frames) => frames > 120);
  await stop();
  await signal.closed;
  // The file is read after the receiver's exit, when nothing is written to it any more. Offsets
  // count in both directions: -120 ms fails just as 120 ms does.
  const { offsetsMs, lostPictures } = analyze(signal.file);
  expect(Math.max(...offsetsMs.map(Math.abs))).toBeLessThanOrEqual(100);
  expect(lostPictures).toBe(0);

  const hall = await addRtmpServer(page, computer, 'Hall');
  const black = await hall.listen();
  const answers = await (await runtimeOf(page)).evaluate(async ({ store }) => {
    const { destinations } = store.getState();
    const stream = window.varnelo?.stream;
    return [
      await stream?.start?.({ destinations, inputMode: 'preview-mjpeg' }),
      await stream?.approvePlaceholder?.(),
      await stream?.approvePlaceholder?.(),
    ];
  });
  // The first approval uses up the pending placeholder, so the second one has nothing left to
  // approve and must say so.
  expect(answers).toMatchObject([{ ok: true }, { ok: true }, { ok: false, code: 'NO_PLACEHOLDER_PENDING' }]);
  await black.arrives();

  // A broadcast replaces the stream.
  const onAir = await hall.listen();
  await goVero(page);
  await onAir.arrives();
  expect(senders()).toEqual([]);
  await endVero(page);

  const last = await receive('last');
  expect(await start(last.address)).toMatchObject({ ok: true });
  // SIGKILL leaves the host no chance to clean up, so the sending process has to end without being
  // told.
  studio.host.kill('SIGKILL');
  await last.closed;
  await eventually(() => senders().length === 0);
  expect(computer.log() + studio.output()).not.toContain(hall.streamKey);
});
