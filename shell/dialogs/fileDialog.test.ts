/*
 * Runs the file dialogs against fake programs. Each test writes shell scripts, named like the
 * dialog programs, into a fresh folder that is the whole PATH, so a program is found only if the
 * test installed it. What a script prints and its exit code play the user's answer, and the
 * arguments it received end up in the file `given`.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { chooseFile, chooseFiles } from './fileDialog';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-dialog-'));
  vi.stubEnv('PATH', folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const install = (program: string, script: string) =>
  writeFileSync(join(folder, program), `#!/bin/sh\nfor part; do echo "$part"; done > '${folder}/given'\n${script}`, {
    mode: 0o755,
  });
const choose = () => chooseFile({ title: 'Choose', filter: { name: 'Images', extensions: ['png'] } });

test.each(['zenity', 'kdialog', 'yad'])('%s gives the file, whatever its name', async (program) => {
  // The space at the end must survive: only the single newline that `echo` adds is removed.
  install(program, "echo '/home/ines/My logo, new.PNG '");
  expect(await choose()).toBe('/home/ines/My logo, new.PNG ');
  // The script writes one argument per line, so the `s` flag lets `.*` run across lines.
  expect(readFileSync(join(folder, 'given'), 'utf8')).toMatch(/Choose.*Images.*\*\.png \*\.PNG/s);
});

test('several files can be chosen at once', async () => {
  install('zenity', "printf '/home/a b.png\\n/home/c.png\\n'");
  const choice = { title: 'Choose', filter: { name: 'Images', extensions: ['png'] } };
  expect(await chooseFiles(choice)).toEqual(['/home/a b.png', '/home/c.png']);
  install('zenity', 'exit 1');
  expect(await chooseFiles(choice)).toEqual([]);
});

test('closing the dialog chooses nothing', async () => {
  install('yad', 'exit 1');
  expect(await choose()).toBeUndefined();
  install('yad', 'exit 252');
  expect(await choose()).toBeUndefined();
});

test('a dialog that cannot be shown fails', async () => {
  // Nothing is installed yet, so the search itself fails.
  await expect(choose()).rejects.toThrow('no program that shows dialogs');
  install('zenity', 'exit 255');
  await expect(choose()).rejects.toThrow('could not be opened');
});
