import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { takeName } from './takeName';

/** True when this Studio takes over the new start. A Studio that is ending refuses, and the new start opens its own. */
type TakeOver = (given: string[]) => boolean;

export type InstanceLock = {
  /**
   * False when another Studio with this profile has taken over this start's arguments. If that Studio is ending, this
   * waits for it. Rejects when the other Studio does neither.
   */
  take: (profileFolder: string, given: readonly string[]) => Promise<boolean>;
  /** Sets who decides about later starts. Starts that came earlier have been waiting for this. */
  answerStarts: (takeOver: TakeOver) => void;
};

const LONGEST_HAND_OVER = 64 * 1024;
const TAKEN_OVER = 'taken over';
/** Longer than the slowest possible quit. */
const ENDED_WITHIN_MS = 20_000;

const listenAt = (server: Server, path: string): Promise<boolean> =>
  new Promise((resolve) => {
    server.once('error', () => resolve(false));
    server.listen(path, () => resolve(true));
  });

type Answer = 'taken over' | 'refused' | 'silence';

const handOver = (path: string, given: readonly string[], withinMs: number): Promise<Answer> =>
  new Promise((resolve) => {
    let text = '';
    const socket = connect(path, () => socket.end(JSON.stringify(given)));
    socket.setEncoding('utf8');
    socket.setTimeout(withinMs, () => {
      resolve('silence');
      socket.destroy();
    });
    socket.on('data', (part) => {
      text += part;
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(text === TAKEN_OVER ? 'taken over' : 'refused'));
  });

/**
 * Allows one Studio for each profile. The lock is a name that the system releases when the process ends, for whatever
 * reason. The arguments are passed through a socket in the profile folder, which only its owner can open.
 */
export const createInstanceLock = ({ answerWithinMs = 10_000 } = {}): InstanceLock => {
  let takeOver: TakeOver | undefined;
  let waiting: (() => void)[] = [];

  const answer = (socket: Socket, given: string[]) => {
    if (!takeOver) waiting.push(() => answer(socket, given));
    else if (takeOver(given)) socket.end(TAKEN_OVER);
    else socket.destroy();
  };

  const receive = createServer({ allowHalfOpen: true }, (socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (part) => {
      text += part;
      if (text.length > LONGEST_HAND_OVER) socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('end', () => {
      try {
        const given: unknown = JSON.parse(text);
        if (Array.isArray(given)) return answer(socket, given.map(String));
      } catch {
        // The sender was not a Studio.
      }
      socket.destroy();
    });
  });

  return {
    take: async (profileFolder, given) => {
      mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
      const path = join(profileFolder, 'instance.sock');
      const until = Date.now() + ENDED_WITHIN_MS;
      while (!(await takeName(profileFolder))) {
        const answered = await handOver(path, given, answerWithinMs);
        if (answered === 'taken over') return false;
        if (answered === 'silence' || Date.now() > until)
          throw new Error(
            'VarNelo Studio is already open, but is not responding. Wait a moment, then try again. If that does not help, restart this computer.',
          );
        await sleep(100);
      }
      rmSync(path, { force: true });
      await listenAt(receive, path);
      receive.unref();
      return true;
    },
    answerStarts: (given) => {
      takeOver = given;
      for (const answerNow of waiting) answerNow();
      waiting = [];
    },
  };
};
