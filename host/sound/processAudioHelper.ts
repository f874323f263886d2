/**
 * Captures sound in a separate process for each capture, so that samples never wait for the host's event loop. It
 * serves one socket to one reader, and ends with it. So a page that reloads or dies leaves nothing behind.
 */

import { descendsFrom, listenToPrograms } from '../../shell/index';
import type { HelperOrder } from './registerProcessAudio';
import { openSoundSocket } from './soundSocket';

const RATE = 48_000;

const { origin, processId, excludes, ...given }: HelperOrder = JSON.parse(process.argv[2] ?? '');
let { leftOut } = given;
let lookAgain = () => {};
process.on('message', (processIds: number[]) => {
  leftOut = processIds;
  lookAgain();
});

const address = await openSoundSocket({
  origin,
  connected: (reader) => {
    ({ lookAgain } = listenToPrograms({
      rate: RATE,
      isWanted: (player) =>
        descendsFrom(player, processId) !== excludes && !leftOut.some((other) => descendsFrom(player, other)),
      onSamples: (stream, samples) => reader.send(stream, RATE, samples),
      onEnded: reader.endStream,
      // Ending shows the page that the silence is a failure, and not a pause of the programs.
      onServerLost: () => process.exit(1),
    }));
  },
  gone: () => process.exit(0),
});
process.send?.(address);
