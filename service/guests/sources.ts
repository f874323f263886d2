import { spawn } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { type Kind, TICKS_PER_SECOND } from '../media/peers';
import type { SenderReport } from '../media/rtcp';
import { openUnnamedFile } from '../media/rtmpPreset';
import { type MediaPacket, readPacket } from '../media/rtp';
import { createSenderClock } from '../media/senderClock';

const REPORT_EVERY_MS = 1000;
const FROM_1900_TO_1970_MS = 2_208_988_800_000;

type Listeners = { onPacket: (packet: MediaPacket) => void; onReport: (report: SenderReport) => void };
export type Source = { end: () => void };
type Recipe = { kind: Kind; graph: string; encoder: string[]; text?: string };

/** FFmpeg makes one stream, in real time, and hands it over packet by packet. */
const startSource = async (recipe: Recipe, { onPacket, onReport }: Listeners): Promise<Source> => {
  const socket = createSocket('udp4').bind(0, '127.0.0.1');
  await once(socket, 'listening');
  // FFmpeg's own reports are wrong by the time that it needs to start, and that differs between picture and sound.
  const clock = createSenderClock(TICKS_PER_SECOND[recipe.kind]);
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

  const file = openUnnamedFile(recipe.text ?? '');
  const child = spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error', '-nostdin'],
      ...['-re', '-f', 'lavfi', '-i', recipe.graph, ...recipe.encoder],
      ...['-f', 'rtp', '-rtpflags', 'skip_rtcp', `rtp://127.0.0.1:${socket.address().port}?pkt_size=1200`],
    ],
    { stdio: ['ignore', 'ignore', 'inherit', file.descriptor] },
  );
  file.close();
  child.on('error', (error) => console.error(`FFmpeg cannot be started: ${error.message}`));
  return {
    end: () => {
      child.kill('SIGKILL');
      socket.close();
    },
  };
};

export type Look = { name: string; color: string; isPortrait: boolean };

/** A square that never rests, above the name. */
export const startCamera = ({ name, color, isPortrait }: Look, listeners: Listeners): Promise<Source> => {
  const size = isPortrait ? '720x1280' : '1280x720';
  const graph = [
    `color=${color}:size=${size}:rate=30[wall]`,
    'color=white:size=80x80:rate=30[square]',
    `[wall][square]overlay=x='abs(mod(t*300,2*(W-w))-(W-w))':y='(H-h)/3-abs(sin(t*4))*H/5'[room]`,
    '[room]drawtext=textfile=/dev/fd/3:expansion=none:fontcolor=white:fontsize=90:x=(w-text_w)/2:y=h*0.6',
  ].join(';');
  const encoder = [
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'zerolatency', '-profile:v', 'baseline'],
    // Nobody can ask FFmpeg for a key picture, so they come often.
    ...['-pix_fmt', 'yuv420p', '-g', '15', '-b:v', '2000k', '-maxrate', '2500k', '-bufsize', '1000k'],
  ];
  return startSource({ kind: 'picture', graph, encoder, text: name }, listeners);
};

export const startMicrophone = (toneHz: number, listeners: Listeners): Promise<Source> => {
  const graph = `sine=frequency=${toneHz}:sample_rate=48000`;
  return startSource({ kind: 'sound', graph, encoder: ['-c:a', 'libopus', '-b:a', '96k', '-ac', '2'] }, listeners);
};
