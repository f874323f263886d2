import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { runtimeOf, type StudioInPage } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { strayDb } from '../harness/sound';
import { RECORDED_RATE as RATE, SPEAKERS } from '../harness/soundServer';
import { test } from '../harness/studio';

const minutes = Number(process.env.SOAK_MINUTES ?? 60);

/** Each side carries a tone, in which a drop-out rings, and a slow wave, whose phase tells its delay. */
const WAVE_HERTZ = 5;
const DEVICE = { name: 'device', hertz: 440, clock: 1.00015 };
const PROGRAM = { name: 'program', hertz: 660, clock: 1 };
const FLAWLESS_DB = -60;
const PIECE_SECONDS = 10;
/** SoX leaves out the ends of a piece. */
const OVERLAP = RATE / 2;

/** A device on the left side, with a clock of its own. */
const DEVICE_SCRIPT = `
  const pipe = fs.openSync(process.argv[1], 'w');
  const start = performance.now();
  const wave = (hertz, at) => Math.sin((2 * Math.PI * hertz * at) / ${RATE});
  let made = 0;
  setInterval(() => {
    const due = Math.floor(((performance.now() - start) / 1000) * ${RATE * DEVICE.clock});
    const samples = new Float32Array((due - made) * 2);
    for (let at = 0; made < due; made++, at += 2) samples[at] = 0.2 * wave(${DEVICE.hertz}, made) + 0.1 * wave(${WAVE_HERTZ}, made);
    fs.writeSync(pipe, samples);
  }, 5);`;

/** Runs in the page. A worker sends the master, left side before right, so that the page's thread is not involved. */
const sendMaster = ({ sound }: StudioInPage, address: string) => {
  const sending = `onmessage = async ({ data }) => {
    const socket = new WebSocket('${address}');
    await new Promise((open) => (socket.onopen = open));
    const room = new Float32Array(16_384);
    for await (const block of data) {
      const samples = room.subarray(0, block.numberOfFrames * 2);
      for (const side of [0, 1]) block.copyTo(samples.subarray(side * block.numberOfFrames), { planeIndex: side });
      socket.send(samples);
      block.close();
    }
  };`;
  const start = () => {
    const blocks = new MediaStreamTrackProcessor({ track: sound.tapMaster('test').track, maxBufferSize: 3000 });
    new Worker(URL.createObjectURL(new Blob([sending]))).postMessage(blocks.readable, [blocks.readable]);
  };
  // Starts after the driver has left, because it would get a copy of every block.
  setTimeout(start, 4000);
};

/** How late the slow wave is, in milliseconds and within one of its periods. */
const waveDelayMs = (samples: Float32Array, firstFrame: number, clock: number): number => {
  let sine = 0;
  let cosine = 0;
  samples.forEach((sample, at) => {
    const angle = (2 * Math.PI * WAVE_HERTZ * clock * (firstFrame + at)) / RATE;
    sine += sample * Math.sin(angle);
    cosine += sample * Math.cos(angle);
  });
  return (Math.atan2(-cosine, sine) * 1000) / (2 * Math.PI * WAVE_HERTZ);
};
const withinHalfAWave = (ms: number) => ms - Math.round((ms * WAVE_HERTZ) / 1000) * (1000 / WAVE_HERTZ);

test('an hour of two channels', { timeout: (minutes + 3) * 60_000 }, async ({ computer }) => {
  const sound = await computer.startSound({ rate: 44_100 });
  const pipe = join(computer.home, 'device');
  sound.addMicrophone('Desk');
  sound.pactl(
    ...['load-module', 'module-pipe-source', `file=${pipe}`, 'source_properties=device.description=Stage'],
    ...['format=float32le', `rate=${RATE}`, 'channels=2'],
  );
  // With the computer's home folder they count as its processes, which end with it.
  const env = { ...process.env, HOME: computer.home };
  const tones = `synth sine ${PROGRAM.hertz} sine ${WAVE_HERTZ} remix 0 1v0.2,2v0.1`;
  const player = `pacat -s ${sound.address} --rate=${RATE} --latency-msec=1000`;
  spawn('sh', ['-c', `sox -n -r ${RATE} -c 2 -b 16 -t raw - ${tones} | ${player}`], { env });
  const device = spawn(process.execPath, ['-e', DEVICE_SCRIPT, pipe], { env });
  // A real device does not wait for other programs. If the system refuses the priority, this one does.
  spawn('chrt', ['--rr', '--pid', '4', String(device.pid)]);

  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  await runtime.evaluate(async ({ store, actions }) => {
    const stage = store.getState().microphones.find(({ label }) => label === 'Stage');
    await actions.addLoopbackSource(stage?.deviceId ?? '', 'Stage');
    actions.updateChannel('Stage', { gain: 75 });
    await actions.startSystemAudio();
    actions.stopMicrophone();
  });
  await runtime.evaluate(sendMaster, `ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const connected = once(server, 'connection');
  await page.context().browser()?.close();
  const [socket] = await connected;

  const length = PIECE_SECONDS * RATE;
  const sides = [DEVICE, PROGRAM].map((side) => ({
    ...side,
    samples: new Float32Array(length + RATE),
    delays: [] as number[],
    flaws: [] as string[],
    worstDb: Number.NEGATIVE_INFINITY,
  }));
  let judged = 0;
  let held = 0;
  /** The master's clock against the wall clock: the earliest arrival of a block in this piece. */
  let masterLateMs = Number.POSITIVE_INFINITY;

  // A program plays by the clock of its output, which is some 40 ppm off even without a real device.
  let played = 0;
  let outputLateMs = Number.POSITIVE_INFINITY;
  const format = ['--format=u8', '--channels=1', `--rate=${RATE}`, '--latency-msec=10'];
  spawn('parec', ['-s', sound.address, '-d', `${SPEAKERS}.monitor`, ...format], { env }).stdout.on('data', (bytes) => {
    played += bytes.length;
    outputLateMs = Math.min(outputLateMs, performance.now() - (played * 1000) / RATE);
  });

  const judgePiece = () => {
    for (const side of sides) {
      const piece = side.samples.subarray(0, length + OVERLAP);
      const stray = strayDb(piece, PROGRAM.hertz);
      const isSilent = !piece.subarray(0, RATE).some((sample) => sample > 0.1);
      if (!(stray < FLAWLESS_DB) || isSilent) side.flaws.push(`${judged / RATE} s`);
      side.worstDb = Math.max(side.worstDb, stray);
      const lateMs = masterLateMs - (side.name === PROGRAM.name ? outputLateMs : 0);
      side.delays.push(waveDelayMs(piece.subarray(0, RATE), judged, side.clock) + lateMs);
      side.samples.copyWithin(0, length, held);
    }
    judged += length;
    held -= length;
    masterLateMs = Number.POSITIVE_INFINITY;
    outputLateMs = Number.POSITIVE_INFINITY;
  };
  socket.on('message', (bytes: Buffer) => {
    const block = new Float32Array(new Uint8Array(bytes).buffer);
    const frames = block.length / 2;
    for (const [index, { samples }] of sides.entries())
      samples.set(block.subarray(index * frames, (index + 1) * frames), held);
    held += frames;
    masterLateMs = Math.min(masterLateMs, performance.now() - ((judged + held) * 1000) / RATE);
    if (held >= length + OVERLAP) judgePiece();
  });

  const summary = () =>
    sides.map(({ name, delays, flaws, worstDb }) => {
      const drifts = delays.map((delay) => withinHalfAWave(delay - (delays[0] ?? 0)));
      const [least, most] = [Math.min(...drifts), Math.max(...drifts)].map((ms) => ms.toFixed(1));
      const drift = `drift ${least} to ${most} ms, now ${drifts.at(-1)?.toFixed(1)}`;
      return `${name}: ${drift}, worst stray sound ${worstDb.toFixed(0)} dB, drop-outs: ${flaws.join(', ') || 'none'}`;
    });
  for (let minute = 0; minute < minutes; minute += 1) {
    await sleep(60_000 + (minute === 0 ? 1000 : 0));
    console.info([`after ${judged / RATE} s`, ...summary()].join('\n  '));
  }
  server.close();
});
