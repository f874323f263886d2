/*
 * Checks how the users of a device are found, once from composed sound server text and once from a
 * real process that holds a file open.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { holdersOf, namesOfOthers, parseRecorders } from './deviceUsers';

const recording = (index: number, source: number, properties: Record<string, string>) =>
  [
    `Source Output #${index}\n\tDriver: protocol-native.c\n\tSource: ${source}\n\tProperties:`,
    ...Object.entries(properties).map(([name, value]) => `\t\t${name} = "${value}"`),
  ].join('\n');

// Source 1 is the microphone and source 0 a monitor, so recordings 0 and 4 drop out. Recordings 1
// and 2 share a name and merge, 3 belongs to the excluded process 7, and 5 is named by its binary
// because it has no `application.name`.
test('other programs that record from a microphone are listed once each', () => {
  const listed = [
    'Source #0\n\tName: speakers.monitor\n\tMonitor of Sink: speakers',
    'Source #1\n\tName: desk\n\tMonitor of Sink: n/a',
    recording(0, 0, { 'media.name': 'Remapped Stream' }),
    recording(1, 1, { 'application.name': 'Video Call', 'application.process.id': '40' }),
    recording(2, 1, { 'application.name': 'Video Call', 'application.process.id': '41' }),
    recording(3, 1, { 'application.name': 'Studio', 'application.process.id': '7' }),
    recording(4, 0, { 'application.name': 'Spectrum', 'application.process.id': '50' }),
    recording(5, 1, { 'application.process.binary': 'dictate' }),
  ].join('\n\n');
  expect(namesOfOthers(parseRecorders(listed), [7])).toEqual(['Video Call', 'dictate']);
});

test('a program that has the device open is found by its file name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'device-'));
  const device = openSync(join(folder, 'video0'), 'w');
  // The file becomes the child's standard output, so it stays among the child's descriptors while
  // the timer keeps the child alive.
  const holder = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], { stdio: ['ignore', device] });
  onTestFinished(() => {
    holder.kill();
    rmSync(folder, { recursive: true });
  });
  await once(holder, 'spawn');
  // `holdersOf` does not leave out the calling process. With this descriptor still open, the test
  // itself would be a second entry.
  closeSync(device);
  expect(await holdersOf(new RegExp(`^${folder}/video\\d+$`))).toEqual([
    { name: basename(process.execPath), processId: holder.pid },
  ]);
});
