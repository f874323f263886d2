import { createHash } from 'node:crypto';
import { createServer } from 'node:net';

/**
 * Takes a folder's name for this process, until the system gives it back when the process ends, however it ends. False
 * while another process of this user has it.
 */
export const takeName = (folder: string): Promise<boolean> =>
  new Promise((resolve) => {
    const name = createHash('sha256').update(`${process.getuid?.()}:${folder}`).digest('hex').slice(0, 32);
    const lock = createServer();
    lock.once('error', () => resolve(false));
    lock.listen(`\0varnelo-studio-${name}`, () => {
      lock.unref();
      resolve(true);
    });
  });
