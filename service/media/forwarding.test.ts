/*
 * Plays live FFmpeg output through createForwarding into a local RTMP server, and checks which
 * states are reported while connections keep ending soon after they open. The encoder's FLV output
 * is cut into pieces for forwarding, and the server's entrance lookup counts the visits. The
 * ffmpeg command must be installed.
 */
import { spawn } from 'node:child_process';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DestinationState } from './destination';
import { createForwarding } from './forwarding';
import { createEntrance, startRtmpServer } from './rtmp';
import type { Piece } from './rtmp/flv';

const FLV_HEADER_BYTES = 13;

/** Passes on the pieces of an encoder as they come. */
const encode = (onPiece: (piece: Piece) => void) => {
  const source = ['-re', '-f', 'lavfi', '-i', 'testsrc2=size=160x90:rate=30', '-f', 'lavfi', '-i', 'sine'];
  // At 30 frames per second, 15 frames put key pictures at most half a second apart. The test
  // needs this because its onNeedsKeyFrame does nothing.
  const codecs = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '15', '-c:a', 'aac'];
  const encoder = spawn('ffmpeg', ['-v', 'error', ...source, ...codecs, '-f', 'flv', '-'], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void encoder.kill('SIGKILL'));
  let pending = Buffer.alloc(0);
  let at = FLV_HEADER_BYTES;
  encoder.stdout.on('data', (bytes: Buffer) => {
    pending = Buffer.concat([pending, bytes]);
    while (pending.length >= at + 11) {
      // A tag is an 11-byte header, the payload and a 4-byte trailer. With 100 payload bytes, the
      // first ends at 13 + 11 + 100 = 124 and is passed on once 128 bytes have arrived.
      const end = at + 11 + pending.readUIntBE(at + 1, 3);
      if (pending.length < end + 4) return;
      const piece = { kind: pending.readUInt8(at), atMs: pending.readUIntBE(at + 4, 3) };
      onPiece({ ...piece, bytes: pending.subarray(at + 11, end) });
      pending = pending.subarray(end + 4);
      at = 0;
    }
  });
};

test('a destination that accepts the connection and hangs up a moment later does not count as recovered', async () => {
  const entrance = createEntrance();
  let visits = 0;
  const server = await startRtmpServer({
    host: '127.0.0.1',
    port: 0,
    findEntrance: () => {
      visits += 1;
      setTimeout(entrance.end, 1500);
      return entrance;
    },
  });
  const states: DestinationState['kind'][] = [];
  const forwarding = createForwarding({
    video: { width: 160, height: 90, frameRate: 30 },
    onNeedsKeyFrame: () => {},
    onState: (_id, { kind }) => states.push(kind),
  });
  onTestFinished(async () => {
    await forwarding.end();
    await server.close();
  });
  forwarding.setDestinations([
    { destinationId: 'hall', server: `rtmp://127.0.0.1:${server.port}/live`, streamKey: 'old' },
  ]);
  encode(forwarding.piece);
  // By the third visit the second connection has come and gone, so a wrongly reported recovery
  // would already be in states.
  await vi.waitFor(() => expect(visits).toBe(3), 20_000);
  expect(states).toEqual(['started', 'failed']);
}, 30_000);
