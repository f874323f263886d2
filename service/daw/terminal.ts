/*
 * Wires the ring, the player and the Studio account together and turns typed lines into calls on
 * them. The ring comes first, because the player writes into it. Playing starts without a command;
 * `quit` and the usual signals share one way to end.
 */
import { createInterface } from 'node:readline';
import { followStudioAccount } from './account';
import { createPlayer } from './player';
import { createRing, meetingFolder } from './ring';

const NAME = 'Little DAW';
const TONE_HERTZ = '440';

/** `daw [FILE or HERTZ] [TRACK]`: plays a DAW with the Studio's plug-in on one track. */
export const playDaw = ([music = TONE_HERTZ, ...track]: string[]): void => {
  const folder = meetingFolder(process.env);
  const ring = createRing(folder, NAME);
  const player = createPlayer(ring, music);
  const account = followStudioAccount(folder, NAME, console.log);
  ring.nameTrack(track.join(' '));

  const terminal = createInterface({ input: process.stdin });
  const end = () => {
    // The player stops first: stopping still writes the ring's head, which fails once `remove` has
    // closed the file.
    player.stop();
    ring.remove();
    account.end();
    terminal.close();
  };
  const commands: Record<string, (given: string) => unknown> = {
    play: player.play,
    stop: player.stop,
    export: player.export,
    rate: (hertz) => player.setRate(Number(hertz)),
    track: ring.nameTrack,
    pair: account.pair,
    quit: end,
  };
  console.log('Playing. Type stop, play, export, rate HERTZ, track NAME, pair or quit.');
  terminal.on('line', async (line) => {
    const [word = '', ...given] = line.trim().split(' ');
    try {
      // `track Lead vocals` calls `ring.nameTrack` with `Lead vocals`, and a blank line finds no
      // command. Awaiting brings a rejected `pair` or `export` to the same `catch` as a thrown
      // error.
      await commands[word]?.(given.join(' '));
    } catch (error) {
      console.log((error as Error).message);
    }
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, end);
  player.play();
};
