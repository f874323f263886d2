import { createHash } from 'node:crypto';
import { createServer } from 'node:net';

/**
 * Reserves a name for this folder. The system releases it when the process ends, for whatever reason. False while
 * another process of this user has it.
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
