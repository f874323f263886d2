/*
 * Starts real programs at chosen priorities and checks which of their threads `setOwnPriority`
 * moves.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { getPriority } from 'node:os';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setOwnPriority } from './processes';

/**
 * The inner `nice` prints the priority it runs at, which stays unchanged if this user may not
 * raise it.
 */
const mayRaise = spawnSync('nice', ['-n', '-1', 'nice'], { encoding: 'utf8' }).stdout.trim() === '-1';

/** Starts a program with several threads, and returns a function that reads their priorities. */
const startAt = async (priority: number) => {
  const script = 'console.log(); process.stdin.resume()';
  // `nice` adds to the inherited priority, hence the difference: once this process is at -7, a
  // start at 0 passes 7.
  const child = spawn('nice', ['-n', String(priority - getPriority()), process.execPath, '-e', script]);
  onTestFinished(() => void child.kill());
  await once(child.stdout, 'data');
  return () => [...new Set(readdirSync(`/proc/${child.pid}/task`).map((thread) => getPriority(Number(thread))))];
};

test.runIf(mayRaise)('a broadcast raises every ordinary thread, later ones too, and its end lowers them', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const programs = [await startAt(0), await startAt(5), await startAt(-8)];
  const prioritiesLater = () => {
    vi.advanceTimersByTime(5000);
    return programs.map((priorities) => priorities());
  };

  setOwnPriority(true);
  programs.push(await startAt(0));
  // Threads at exactly 0 move to -7, so 5 and -8 stay. The fourth program started after the first
  // pass and is reached by the timer, which fires at 5000 ms.
  expect(prioritiesLater()).toEqual([[-7], [5], [-8], [-7]]);
  setOwnPriority(false);
  expect(prioritiesLater()).toEqual([[0], [5], [-8], [0]]);
});
