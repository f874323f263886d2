import { spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const ENVIRONMENT = join(import.meta.dirname, 'environment.mjs');
const SNAP = 'exec /snap/bin/chromium "$@"';

type Given = { programs: Record<string, string>; isRoot?: boolean; system?: string };

/** Asks for Chromium and PulseAudio where only these programs are installed. They write down how they are called. */
const ask = ({ programs, isRoot = false, system = 'debian' }: Given) => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-programs-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, name), 0o755);
  }
  const code = `
    import fs from 'node:fs';
    import { syncBuiltinESMExports } from 'node:module';
    const { readFileSync } = fs;
    fs.readFileSync = (file, ...given) =>
      file === '/etc/os-release' ? 'NAME=${system}\\nID=${system}\\n' : readFileSync(file, ...given);
    syncBuiltinESMExports();
    const { needPrograms } = await import(${JSON.stringify(ENVIRONMENT)});
    process.getuid = () => ${isRoot ? 0 : 1000};
    needPrograms({ chromium: 'chromium', pulseaudio: 'pulseaudio' });
    console.log('all there');`;
  const given = ['--input-type=module', '-e', code];
  const { stdout, stderr } = spawnSync(process.execPath, given, { env: { PATH: folder }, encoding: 'utf8' });
  return stdout + stderr;
};

const apt = { 'apt-get': 'echo "apt-get $@"' };

test('without root it prints a command that asks before it installs, and removes nothing', () => {
  const said = ask({ programs: apt });
  expect(said).toContain('apt-get install --no-remove --no-install-recommends chromium pulseaudio');
  expect(said).not.toContain(' -y');
});

test('as root it installs by itself, and removes nothing', () => {
  const said = ask({ programs: apt, isRoot: true });
  expect(said).toMatch(/apt-get -q -y install --no-remove .*chromium pulseaudio\n.*all there/s);
});

test.each<Given & { where: string; says: RegExp }>([
  { where: 'PipeWire is', programs: { ...apt, chromium: '', 'pipewire-pulse': '' }, says: /^all there/ },
  { where: 'Chromium has another name', programs: { 'chromium-browser': '', pulseaudio: '' }, says: /^all there/ },
  {
    where: 'Chromium is a snap',
    programs: { ...apt, 'chromium-browser': SNAP },
    says: /is a snap(?!.*chromium).*install .*pulseaudio/s,
  },
  {
    where: 'Google Chrome stands beside a snap',
    programs: { 'chromium-browser': SNAP, 'google-chrome': '', pulseaudio: '' },
    says: /^all there/,
  },
  {
    where: 'Chromium would be installed as a snap',
    system: 'ubuntu',
    programs: apt,
    says: /Install Google Chrome(?!.*chromium).*install .*pulseaudio/s,
  },
  {
    where: 'even root could install Chromium only as a snap',
    system: 'ubuntu',
    isRoot: true,
    programs: apt,
    says: /install .*pulseaudio\n(?!.*(apt-get|all there)).*Install Google Chrome/s,
  },
  { where: 'there is no apt-get', programs: { chromium: '' }, says: /^(?!.*apt-get).*called pulseaudio/s },
])('where $where, it asks only for programs that help', ({ says, ...given }) => {
  expect(ask(given)).toMatch(says);
});
