import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type Computer, eventually, type Studio } from '../harness/studio';

/** In milliseconds. `own` leaves out the time for which the thread has waited for a processor. */
type Delays = { late: number; own: number };

/** Starts a host that notes how late its event loop is, and reads the worst moment since the last reading. */
export const watchHost = ({ home }: Computer) => {
  const report = join(home, 'loop-delays');
  return {
    env: { NODE_OPTIONS: `--import ${join(import.meta.dirname, 'watchLoop.mjs')}`, LOOP_DELAYS: report },
    worstDelays: async ({ host }: Studio): Promise<Delays> => {
      const file = `${report}.${host.pid}`;
      rmSync(file, { force: true });
      host.kill('SIGUSR2');
      return eventually(() => {
        try {
          return JSON.parse(readFileSync(file, 'utf8')) as Delays;
        } catch {
          return undefined;
        }
      });
    },
  };
};
