import { spawn } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { buffer } from 'node:stream/consumers';
import { type Kind, TICKS_PER_SECOND } from '../media/peers';
import type { SenderReport } from '../media/rtcp';
import { openUnnamedFile } from '../media/rtmpPreset';
import { type MediaPacket, readPacket } from '../media/rtp';
import { createSenderClock } from '../media/senderClock';

const REPORT_EVERY_MS = 1000;
const FROM_1900_TO_1970_MS = 2_208_988_800_000;

type Listeners = { onPacket: (packet: MediaPacket) => void; onReport: (report: SenderReport) => void };
export type Source = { end: () => void };

/** FFmpeg reads `content` from /dev/fd/3. */
const startFfmpeg = (given: string[], content: string | Uint8Array, output: 'pipe' | 'ignore') => {
  const file = openUnnamedFile(content);
  const child = spawn(
    'setpriv',
    ['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error', '-nostdin', ...given],
    { stdio: ['ignore', output, 'inherit', file.descriptor] },
  );
  file.close();
  child.on('error', (error) => console.error(`FFmpeg cannot be started: ${error.message}`));
  return child;
};

/** FFmpeg plays one stream in real time, and sends it as packets. */
const startSource = async (
  kind: Kind,
  input: string[],
  content: string | Uint8Array,
  { onPacket, onReport }: Listeners,
): Promise<Source> => {
  const socket = createSocket('udp4').bind(0, '127.0.0.1');
  await once(socket, 'listening');
  // FFmpeg's own reports are off by its start-up time, which differs between picture and sound.
  const clock = createSenderClock(TICKS_PER_SECOND[kind]);
  let reportedAt = 0;
  socket.on('message', (bytes) => {
    const packet = readPacket(bytes);
    if (!packet) return;
    clock.guess(packet.timestamp, Date.now());
    onPacket(packet);
    if (Date.now() - reportedAt < REPORT_EVERY_MS) return;
    reportedAt = Date.now();
    const atMs = Math.round(FROM_1900_TO_1970_MS + (clock.timeOf(packet.timestamp) ?? reportedAt));
    onReport({ ntpTimestamp: (BigInt(atMs) << 32n) / 1000n, rtpTimestamp: packet.timestamp });
  });
  const to = `rtp://127.0.0.1:${socket.address().port}?pkt_size=1200`;
  const child = startFfmpeg(['-re', ...input, '-f', 'rtp', '-rtpflags', 'skip_rtcp', to], content, 'ignore');
  return {
    end: () => {
      child.kill('SIGKILL');
      socket.close();
    },
  };
};

type Look = { name: string; color: string; isPortrait: boolean };

/**
 * Draws a moving ball above the name. It is back at its start after 2 seconds, so the clip is drawn once and looped:
 * drawn live, six guests would keep more than one core busy.
 */
export const drawClip = ({ name, color, isPortrait }: Look): Promise<Buffer> => {
  const size = isPortrait ? '720x1280' : '1280x720';
  const large = 'expansion=none:fontcolor=white:fontsize=90';
  const graph = [
    `color=${color}:size=${size}:rate=30`,
    `drawtext=textfile=/dev/fd/3:${large}:x=(w-text_w)/2:y=h*0.6`,
    `drawtext=text=●:${large}:x='(w-text_w)*(0.5+sin(t*PI)/2)':y='h*(0.3-abs(sin(t*PI*2))/5)'`,
  ].join(',');
  const encoder = [
    ...['-c:v', 'libx264', '-threads', '1', '-preset', 'ultrafast', '-tune', 'zerolatency', '-profile:v', 'baseline'],
    // Nobody can request a key picture, so they come often.
    ...['-pix_fmt', 'yuv420p', '-g', '15', '-b:v', '2000k', '-maxrate', '2500k', '-bufsize', '1000k'],
  ];
  const child = startFfmpeg(['-f', 'lavfi', '-i', graph, '-t', '2', ...encoder, '-f', 'mpegts', '-'], name, 'pipe');
  return child.stdout ? buffer(child.stdout) : Promise.reject(new Error('FFmpeg cannot be started.'));
};

export const startCamera = (clip: Buffer, listeners: Listeners): Promise<Source> => {
  const input = ['-stream_loop', '-1', '-f', 'mpegts', '-i', '/dev/fd/3', '-c', 'copy'];
  return startSource('picture', input, clip, listeners);
};

const startSound = (graph: string, words: string, listeners: Listeners): Promise<Source> =>
  startSource('sound', ['-f', 'lavfi', '-i', graph, '-c:a', 'libopus', '-b:a', '96k', '-ac', '2'], words, listeners);

export const startMicrophone = (toneHz: number, listeners: Listeners): Promise<Source> =>
  startSound(`sine=frequency=${toneHz}:sample_rate=48000`, '', listeners);

/** FFmpeg's own voices. */
export type Voice = 'slt' | 'rms' | 'awb' | 'kal16';

/** Speaks these words once, then stays silent. */
export const startSpeech = (words: string, voice: Voice, listeners: Listeners): Promise<Source> =>
  startSound(`flite=textfile=/dev/fd/3:voice=${voice},aresample=48000,apad`, words, listeners);
