import { spawn } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readControl, type SenderReport } from '../media/rtcp';
import { openUnnamedFile } from '../media/rtmpPreset';
import { isControl, type MediaPacket, readPacket } from '../media/rtp';

type Listeners = { onPacket: (packet: MediaPacket) => void; onReport: (report: SenderReport) => void };
export type Source = { end: () => void };

/** FFmpeg makes one stream, in real time, and hands it over packet by packet. */
const startSource = async (graph: string, encoder: string[], text: string, listeners: Listeners): Promise<Source> => {
  const socket = createSocket('udp4').bind(0, '127.0.0.1');
  await once(socket, 'listening');
  socket.on('message', (bytes) => {
    if (isControl(bytes)) {
      for (const message of readControl(bytes)) if (message.kind === 'report') listeners.onReport(message.report);
      return;
    }
    const packet = readPacket(bytes);
    if (packet) listeners.onPacket(packet);
  });

  const { port } = socket.address();
  const file = openUnnamedFile(text);
  const child = spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error', '-nostdin'],
      ...['-re', '-f', 'lavfi', '-i', graph, ...encoder],
      ...['-f', 'rtp', `rtp://127.0.0.1:${port}?rtcpport=${port}&pkt_size=1200`],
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
  const [width, height] = isPortrait ? [720, 1280] : [1280, 720];
  const graph = [
    `color=${color}:size=${width}x${height}:rate=30[wall]`,
    'color=white:size=80x80:rate=30[square]',
    `[wall][square]overlay=x='abs(mod(t*300,2*(W-w))-(W-w))':y='(H-h)/3-abs(sin(t*4))*H/5'[room]`,
    `[room]drawtext=textfile=/dev/fd/3:expansion=none:fontcolor=white:fontsize=90:x=(w-text_w)/2:y=h*0.6`,
  ].join(';');
  const encoder = [
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'zerolatency', '-profile:v', 'baseline'],
    // Nobody can ask FFmpeg for a key picture, so they come often.
    ...['-pix_fmt', 'yuv420p', '-g', '15', '-b:v', '2000k', '-maxrate', '2500k', '-bufsize', '1000k'],
  ];
  return startSource(graph, encoder, name || ' ', listeners);
};

export const startMicrophone = (toneHz: number, listeners: Listeners): Promise<Source> =>
  startSource(
    `sine=frequency=${toneHz}:sample_rate=48000`,
    ['-c:a', 'libopus', '-b:a', '96k', '-ac', '2'],
    '',
    listeners,
  );
