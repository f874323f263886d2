/**
 * A process of its own for one capture, so that samples never wait for the host's event loop. It serves one socket to
 * one reader, and ends with it: a page that reloads or dies leaves nothing behind.
 */

import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { PROCESS_AUDIO_RATE, writeProcessAudio } from '../../bridge/processAudio';
import { descendsFrom, listenToPrograms, newSecret } from '../../shell/index';
import type { HelperOrder } from './processAudioMain';

const READER_WITHIN_MS = 30_000;
/** Some seconds of sound. A reader that is further behind has no use for more. */
const MOST_WAITING_BYTES = 2 ** 20;

const { origin, processId, excludes }: HelperOrder = JSON.parse(process.argv[2] ?? '');
const path = `/${newSecret()}`;
const giveUp = setTimeout(() => process.exit(1), READER_WITHIN_MS);

// Every program and every web page on the computer can reach the port.
const server = new WebSocketServer({
  host: '127.0.0.1',
  port: 0,
  path,
  verifyClient: (client: { origin: string }) => client.origin === origin,
});
server.once('listening', () => process.send?.(`ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`));
server.once('connection', (socket) => {
  clearTimeout(giveUp);
  server.close();
  socket.on('close', () => process.exit(0));
  listenToPrograms({
    rate: PROCESS_AUDIO_RATE,
    isWanted: (player) => descendsFrom(player, processId) !== excludes,
    onSamples: (stream, samples) => {
      if (socket.bufferedAmount < MOST_WAITING_BYTES) socket.send(writeProcessAudio(stream, samples));
    },
    onEnded: (stream) => socket.send(writeProcessAudio(stream)),
    // The page must not take this silence for that of programs that play nothing.
    onServerLost: () => process.exit(1),
  });
});
