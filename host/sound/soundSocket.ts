import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { writeSound } from '../../bridge/devices/soundMessages';
import { newSecret } from '../../shell/index';

const READER_WITHIN_MS = 30_000;
/** A few seconds of sound. A reader that is further behind cannot use more. */
const MOST_WAITING_BYTES = 2 ** 20;

export type SoundReader = {
  send: (stream: number, rate: number, samples: Uint8Array) => void;
  endStream: (stream: number) => void;
  close: () => void;
};

type Given = {
  /** The origin of the page that may connect. */
  origin: string;
  connected: (reader: SoundReader) => void;
  /** The reader has disconnected, or never connected. */
  gone: () => void;
};

/** Opens a socket for one reader, a worker of the page, and returns its address. */
export const openSoundSocket = ({ origin, connected, gone }: Given): Promise<string> => {
  const path = `/${newSecret()}`;
  // Every program and every web page on this computer can reach the port.
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    path,
    verifyClient: (client: { origin: string }) => client.origin === origin,
  });
  const giveUp = setTimeout(() => {
    server.close();
    gone();
  }, READER_WITHIN_MS);
  server.once('connection', (socket) => {
    clearTimeout(giveUp);
    server.close();
    socket.on('error', () => {});
    socket.on('close', gone);
    connected({
      send: (stream, rate, samples) => {
        if (socket.bufferedAmount < MOST_WAITING_BYTES) socket.send(writeSound(stream, rate, samples));
      },
      endStream: (stream) => socket.send(writeSound(stream, 0)),
      close: () => socket.close(),
    });
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.once('listening', () => resolve(`ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`));
  });
};
