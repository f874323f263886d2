/** Loaded into the host before its program. After each SIGUSR2, it reports how late the event loop was. */

import { readFileSync, writeFileSync } from 'node:fs';

const STEP_MS = 5;

/** How long the thread has waited for a processor so far. On a busy computer, this is not the program's fault. */
const waitedMs = () => Number(readFileSync('/proc/self/schedstat', 'utf8').split(' ')[1]) / 1e6;

let worst = { late: 0, own: 0 };
let last = { at: performance.now(), waited: waitedMs() };
setInterval(() => {
  const now = { at: performance.now(), waited: waitedMs() };
  const late = now.at - last.at - STEP_MS;
  worst = { late: Math.max(worst.late, late), own: Math.max(worst.own, late - (now.waited - last.waited)) };
  last = now;
}, STEP_MS).unref();

process.on('SIGUSR2', () => {
  writeFileSync(`${process.env.LOOP_DELAYS}.${process.pid}`, JSON.stringify(worst));
  worst = { late: 0, own: 0 };
});
