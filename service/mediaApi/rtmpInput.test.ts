/*
 * Tries the RTMP routes on a real media server, with FFmpeg as the encoder and as the receiving
 * platform, and ffprobe to tell what has arrived. Each test gets a fresh service and access token,
 * which the helpers read from shared variables. An input from create-rtmp-server is passed on to
 * encode, which sends to it, and to watch, which reads it back. Connections take a while, so the
 * tests poll the status before they rely on a running stream.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, type Fields } from '../http/fields';
import { createMediaServer } from '../media';
import { isListening } from '../testing/listening.fixture';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
/**
 * Tests may replace it to act as another account, since ask reads it at each call.
 */
let token: string;
let encoders: ChildProcess[] = [];
beforeEach(async () => {
  service = await startTestService(undefined, createMediaServer);
  token = String((await service.steer('accounts')).body.accessToken);
});
afterEach(async () => {
  // The encoders would go on sending, so they are killed before the service ends.
  for (const encoder of encoders) encoder.kill('SIGKILL');
  encoders = [];
  await service.end();
});

const ask = async (path: string, input: Fields = {}, more: Fields = {}) =>
  (await service.mediaApi('POST', `rtmp/${path}`, { streamId: input.streamId, ...more }, token)).body;
const statusOf = async (input: Fields) => (await ask('third-party-status', input)).inputStatus;

/** Starts a real encoder, and returns its messages when it ends. */
const encode = (input: Fields, streamKey = input.streamKey) => {
  // The generated sources have no end and -re sends them at normal speed, so the encoder runs
  // until it is cut off, refused or killed. With 30 pictures a second, -g 30 gives a key frame
  // each second.
  const encoder = spawn('ffmpeg', [
    ...['-loglevel', 'error', '-re', '-f', 'lavfi', '-i', 'testsrc2=size=160x90:rate=30'],
    ...['-f', 'lavfi', '-i', 'sine=440', '-c:v', 'libx264', '-preset', 'ultrafast', '-g', '30', '-c:a', 'aac'],
    ...['-f', 'flv', `${input.ingestServerUrl}${streamKey}`],
  ]);
  encoders.push(encoder);
  let words = '';
  encoder.stderr.on('data', (part) => {
    words += part;
  });
  // The listener is attached in the same turn as the start, so even a quick exit is not missed.
  return once(encoder, 'exit').then(() => words);
};
const watch = async (input: Fields) => {
  const authorization = `Bearer ${asFields(input.previewAuthorization).token}`;
  const headers = { authorization, 'x-app-version': '3.0.0' };
  return fetch(String(input.previewUrl), { headers });
};
/** The kinds of streams that FFmpeg finds in the received data. */
const streamsIn = async (flv: Uint8Array) => {
  // Prints one line for each stream. Only video has a width, hence "aac" but "h264,160".
  const probe = spawn('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,width', '-of', 'csv=p=0', '-']);
  let found = '';
  probe.stdout.on('data', (part) => {
    found += part;
  });
  // ffprobe may exit before it has read everything. Without a listener, the broken pipe would be
  // an uncaught error and fail the run.
  probe.stdin.on('error', () => {});
  probe.stdin.end(flv);
  await once(probe, 'exit');
  return found.split('\n').filter(Boolean).sort();
};
const readFor = async (response: Response, bytes: number): Promise<Uint8Array> => {
  const parts: Uint8Array[] = [];
  for await (const part of response.body ?? []) {
    parts.push(part);
    // Leaving the loop also cancels the response, so the viewer disconnects. A stream that ends
    // earlier returns what has come so far.
    if (Buffer.concat(parts).length > bytes) break;
  }
  return Buffer.concat(parts);
};

test('an encoder reaches its viewers, no matter who connects first', async () => {
  const input = await ask('create-rtmp-server');
  // Not awaited yet, so that the viewer's request is under way before any encoder starts.
  const early = watch(input);
  expect(await statusOf(input)).toBe('waiting');
  encode(input);
  const sent = await readFor(await early, 30_000);
  expect(await streamsIn(sent)).toEqual(['aac', 'h264,160']);
  expect(await statusOf(input)).toBe('receiving');
  // A later viewer starts with a whole picture, too.
  expect(await streamsIn(await readFor(await watch(input), 30_000))).toEqual(['aac', 'h264,160']);
});

test('an encoder that reconnects replaces its old connection', async () => {
  const input = await ask('create-rtmp-server');
  const first = encode(input);
  await vi.waitFor(async () => expect(await statusOf(input)).toBe('receiving'), 10_000);
  // This settles only when the response ends, so awaiting it below proves that the service has
  // closed the stream.
  const watched = (await watch(input)).arrayBuffer();
  encode(input);
  // The first encoder exits by itself, because the second one with the same key has taken its
  // place.
  await first;
  // The watched stream ends with its sender, so that nobody mixes up two clocks.
  expect((await watched).byteLength).toBeGreaterThan(0);
  await vi.waitFor(async () => expect(await statusOf(input)).toBe('receiving'), 10_000);
});

test.each(['regenerate-stream-key', 'suspend-third-party', 'end-stream'])(
  '%s cuts the encoder off, and its key is worth nothing',
  async (path) => {
    const input = await ask('create-rtmp-server');
    const sending = encode(input);
    await vi.waitFor(async () => expect(await statusOf(input)).toBe('receiving'), 10_000);
    const answer = await ask(path, input);
    await sending;
    // The answer to suspend-third-party holds no key at all, so undefined passes here, too.
    expect(answer.streamKey).not.toBe(input.streamKey);
    // Sends with the old key again. The refusal ends FFmpeg, and its messages carry the reason.
    expect(await encode(input)).toContain('This stream key is not valid.');
  },
);

test('server and key stay valid after the Studio or the service has started again', async () => {
  const input = await ask('create-rtmp-server');
  await service.end({ keepsData: true });
  // The same data folder brings back the sign-in and the input, so the token and the key from
  // before still count.
  service = await startTestService(service.dataFolder, createMediaServer);
  // Only the address is asked for again, since the restarted service may listen on another port.
  const { ingestServerUrl } = await ask('third-party-status', input);
  encode({ ...input, ingestServerUrl });
  await vi.waitFor(async () => expect(await statusOf(input)).toBe('receiving'), 10_000);

  await ask('suspend-third-party', input);
  // A suspended input is kept but closed, and a lookup finds only open ones.
  expect(await ask('third-party-status', input)).toMatchObject({ code: 'STREAM_NOT_FOUND' });
  const { streamKey } = input;
  // Opening again finds the kept input with its old key, but with a new entrance that no encoder
  // has reached yet.
  expect(await ask('create-rtmp-server')).toMatchObject({ streamKey, inputStatus: 'waiting' });
  await ask('end-stream', input);
  // end-stream removes the kept input, so the next one is made from scratch.
  expect((await ask('create-rtmp-server')).streamKey).not.toBe(streamKey);
});

test('nobody sees or ends the input of another account', async () => {
  const input = await ask('create-rtmp-server');
  expect((await watch({ ...input, previewAuthorization: {} })).status).toBe(401);
  // From here on, the calls come from a different account.
  token = String((await service.steer('accounts')).body.accessToken);
  await ask('end-stream', input);
  expect(await ask('third-party-status', input)).toMatchObject({ code: 'STREAM_NOT_FOUND' });
  // The preview goes by the input's own view token and not by the account. That it still opens
  // shows that the other account's end-stream had no effect.
  expect((await watch(input)).status).toBe(200);
});

/** An RTMP server that takes one connection, and returns the kinds of streams that arrive. */
const startHall = async () => {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address() as AddressInfo;
  // The probe only finds a free port, and must release it before FFmpeg can listen there.
  probe.close();
  const server = `rtmp://127.0.0.1:${port}/live`;
  const hall = spawn('ffmpeg', [
    ...['-v', 'error', '-listen', '1', '-f', 'flv', '-i', `${server}/hall`, '-c', 'copy', '-f', 'flv', '-'],
  ]);
  encoders.push(hall);
  // A forwarder that connects before FFmpeg listens would be turned away.
  await vi.waitFor(() => expect(isListening(port)).toBe(true), 10_000);
  const item = { destinationId: 'hall', destinationName: 'Hall', serverURL: server, streamKey: 'hall' };
  const received = async () => {
    const parts: Buffer[] = [];
    for await (const part of hall.stdout) {
      parts.push(part);
      if (Buffer.concat(parts).length > 30_000) break;
    }
    return streamsIn(Buffer.concat(parts));
  };
  return { selectedDestinations: [item], received };
};

test('the stream of an encoder for an audience is forwarded like a broadcast, and ends like one', async () => {
  const { selectedDestinations, received } = await startHall();
  const session = await ask('create-rtmp-server', {}, { selectedDestinations });
  // outputUrl already ends with the key, so nothing may be appended to it.
  const sending = encode({ ingestServerUrl: session.outputUrl, streamKey: '' });
  expect(await received()).toEqual(['aac', 'h264,160']);
  expect(await ask('end-stream', session)).toMatchObject({ ended: true, alreadyEnded: false });
  await sending;
  // The key was the publish token of the broadcast, and is forgotten with it.
  expect(await encode({ ingestServerUrl: session.outputUrl, streamKey: '' })).toContain('not valid');
});

test('an input that the Studio sees goes to an audience once it is activated', async () => {
  const input = await ask('create-rtmp-server');
  encode(input);
  await vi.waitFor(async () => expect(await statusOf(input)).toBe('receiving'), 10_000);
  // The audience's server starts only now, so forwarding has to begin in the middle of a running
  // stream.
  const { selectedDestinations, received } = await startHall();
  expect(await ask('activate-third-party', input, { selectedDestinations })).toMatchObject({ activated: true });
  expect(await received()).toEqual(['aac', 'h264,160']);
  // Without destinations, activation ends the broadcast, but the encoder stays connected to the
  // Studio's input.
  expect(await ask('activate-third-party', input)).toMatchObject({ destinations: [] });
  expect(await statusOf(input)).toBe('receiving');
});
