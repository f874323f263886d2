import { readFileSync } from 'node:fs';
import type * as Library from 'mediabunny';
import type { Page } from 'playwright-core';
import type { StreamStartResult } from '../../bridge/broadcast/ffmpegStream';
import type { VarNeloBridge } from '../../bridge/mainWindow';

const LIBRARY = 'node_modules/mediabunny/dist/bundles/mediabunny.min.cjs';

type Size = { width: number; height: number };
type Piece = { kind: 'picture' | 'sound'; bytes: Uint8Array };

/**
 * Runs in a worker, away from the Studio's page: encodes a picture that shows the time of its sound, and makes a sound
 * that beeps each full second.
 */
const sendSignal = async (library: typeof Library, { width, height }: Size) => {
  const { CanvasSource, Mp4OutputFormat, Output, StreamTarget } = library;
  const frameRate = 30;
  const bits = 16;
  const square = 32;
  const send = (kind: Piece['kind'], bytes: Uint8Array) => postMessage({ kind, bytes });
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { alpha: false });
  let samples = 0;
  const makeSound = (ms: number) => {
    const until = Math.floor(ms * 48);
    const sound = new Int16Array((until - samples) * 2);
    for (let at = 0; at < sound.length; at += 1) {
      const sample = samples + (at >> 1);
      if (sample % 48_000 < 4800) sound[at] = 16_000 * Math.sin((sample * Math.PI) / 24);
    }
    samples = until;
    send('sound', new Uint8Array(sound.buffer));
  };
  const source = new CanvasSource(canvas, {
    codec: 'avc',
    bitrate: width * 3000,
    keyFrameInterval: 1,
    latencyMode: 'realtime',
    // The host cannot know how long the encoder takes, so the sound of a picture leaves together with it.
    onEncodedPacket: ({ timestamp }) => makeSound(timestamp * 1000),
  });
  const output = new Output({
    format: new Mp4OutputFormat({ fastStart: 'fragmented', minimumFragmentDuration: 0.5 }),
    target: new StreamTarget(new WritableStream({ write: ({ data }) => send('picture', data.slice()) })),
  });
  output.addVideoTrack(source, { frameRate });
  await output.start();

  addEventListener('unhandledrejection', ({ reason }) => reportError(reason));
  const startedAt = performance.now();
  for (let frame = 0; context; frame += 1) {
    const wait = (frame * 1000) / frameRate - (performance.now() - startedAt);
    // Waits even when it is late, so that the encoder can deliver its pictures.
    await new Promise((resolve) => setTimeout(resolve, wait));
    const ms = performance.now() - startedAt;
    context.fillStyle = `hsl(${frame % 360} 60% 40%)`;
    context.fillRect(0, 0, width, height);
    for (let bit = 0; bit < bits; bit += 1) {
      context.fillStyle = (Math.floor(ms % 60_000) >> bit) & 1 ? '#fff' : '#000';
      context.fillRect(bit * square, 0, square, square);
    }
    await source.add(ms / 1000, 1 / frameRate);
  }
};

/** The page passes its worker's data to FFmpeg, which sends it to an RTMP server. */
export const streamSignal = (page: Page, ingestUrl: string, size: Size): Promise<StreamStartResult | undefined> => {
  const code = `${readFileSync(LIBRARY, 'utf8')}; (${sendSignal})(Mediabunny, ${JSON.stringify(size)})`;
  return page.evaluate(
    async ({ code, address }) => {
      const { stream = {} } = (window as unknown as { varnelo: VarNeloBridge }).varnelo;
      const answer = await stream.start?.({
        inputMode: 'webcodecs-h264',
        audioInputMode: 'pcm-pipe',
        ingestUrl: address,
      });
      const worker = new Worker(URL.createObjectURL(new Blob([code])));
      worker.onerror = ({ message }) => console.error(message);
      worker.onmessage = ({ data: { kind, bytes } }: MessageEvent<Piece>) => {
        if (kind === 'picture') stream.writeVideoChunk?.({ bytes });
        else stream.writeAudioChunk?.({ bytes });
      };
      return answer;
    },
    { code, address: ingestUrl },
  );
};
