import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { createSignal, type Listen } from './signal';

export type InstanceLock = {
  /** False when another Studio runs with this profile: it has been handed this start's arguments. */
  take: (profileFolder: string, given: readonly string[]) => Promise<boolean>;
  onSecondStart: Listen<[given: string[]]>;
};

const LONGEST_HAND_OVER = 64 * 1024;

const listenAt = (server: Server, path: string): Promise<boolean> =>
  new Promise((resolve) => {
    server.once('error', () => resolve(false));
    server.listen(path, () => resolve(true));
  });

const handOver = (path: string, given: readonly string[]): Promise<void> =>
  new Promise((resolve) => {
    const socket = connect(path, () => socket.end(JSON.stringify(given)));
    socket.setTimeout(2000, () => socket.destroy());
    socket.on('error', () => resolve());
    socket.on('close', () => resolve());
  });

/**
 * One Studio for each profile. The lock is a name that the system gives back when its process ends, however it ends;
 * the arguments go through a socket inside the profile, which only its owner can open.
 */
export const createInstanceLock = (): InstanceLock => {
  const secondStart = createSignal<[string[]]>();

  const receive = createServer((socket) => {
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
        if (Array.isArray(given)) secondStart.emit(given.map(String));
      } catch {
        // Whoever wrote this is no Studio.
      }
    });
  });

  return {
    take: async (profileFolder, given) => {
      mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
      const path = join(profileFolder, 'instance.sock');
      const name = createHash('sha256').update(`${process.getuid?.()}:${profileFolder}`).digest('hex').slice(0, 32);
      const lock = createServer();
      if (!(await listenAt(lock, `\0varnelo-studio-${name}`))) {
        await handOver(path, given);
        return false;
      }
      rmSync(path, { force: true });
      await listenAt(receive, path);
      receive.unref();
      lock.unref();
      return true;
    },
    onSecondStart: secondStart.listen,
  };
};
