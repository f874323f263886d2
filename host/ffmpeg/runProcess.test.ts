/*
 * Runs real shell scripts through `runProcess` to check the limit on output, both ways of ending a
 * program, and a program that does not exist.
 */
import { expect, test } from 'vitest';
import { runProcess } from './runProcess';

const shell = (script: string, limits = {}) => runProcess('/bin/sh', ['-c', script], { timeoutMs: 4000, ...limits });

test('only the end of a long output is kept', async () => {
  const { code, stderr } = await shell('head -c 1000000 /dev/zero >&2; echo broken >&2; exit 3');
  // 131,072 is 128 * 1024. The zeros are cut at the front, so the last line survives whole.
  expect([code, stderr.length, stderr.slice(-7)]).toEqual([3, 131_072, 'broken\n']);
});

test('a program is ended by its timeout and by a stop; a missing program is reported as such', async () => {
  await expect(shell('exec sleep 30', { timeoutMs: 50 })).rejects.toThrow('timed out after 50 ms');
  // A stop resolves with the signal, while a timeout rejects.
  expect(await shell('exec sleep 30', { stop: AbortSignal.timeout(50) })).toMatchObject({ signal: 'SIGKILL' });
  await expect(runProcess('/nowhere/ffmpeg', [], { timeoutMs: 1000 })).rejects.toMatchObject({ code: 'ENOENT' });
});
