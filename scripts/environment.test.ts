/*
 * Runs the setup checks in child Node.js processes on a pretended computer, and matches what they
 * print. Each child gets its own code as text, which replaces what the checks read about the
 * system before it loads them. For programs and packages, `ask` also makes a temporary folder of
 * small shell scripts the child's whole PATH. The check of platform and version needs only two
 * replaced properties of `process`.
 */
import { spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const ENVIRONMENT = join(import.meta.dirname, 'environment.mjs');
const SNAP = 'exec /snap/bin/chromium "$@"';

type Given = {
  programs: Record<string, string>;
  isRoot?: boolean;
  system?: string;
  /** For a root who is there through sudo, from the user with the id 1000: the id of whoever owns the clone. */
  sudoInCloneOf?: number;
};

/** Asks for Chromium and PulseAudio where only these programs are installed. They write down how they are called. */
const ask = ({ programs, isRoot = false, system = 'debian', sudoInCloneOf }: Given) => {
  // An empty script is enough for a program that is only looked up by its file. `apt-get` is
  // really started, so the files must be executable.
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-programs-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, name), 0o755);
  }
  // The replacements must come before the dynamic import, and `syncBuiltinESMExports` carries them
  // into the named imports of `node:fs`. Without `sudoInCloneOf` the folder's owner is undefined,
  // which matches no SUDO_UID, so the check for sudo lets even root pass. "all there" appears only
  // if neither check has ended the process.
  const code = `
    import fs from 'node:fs';
    import { syncBuiltinESMExports } from 'node:module';
    const { readFileSync, statSync } = fs;
    fs.readFileSync = (file, ...given) =>
      file === '/etc/os-release' ? 'NAME=${system}\\nID=${system}\\n' : readFileSync(file, ...given);
    fs.statSync = (path, ...given) =>
      path === ${JSON.stringify(join(import.meta.dirname, '..'))} ? { uid: ${sudoInCloneOf} } : statSync(path, ...given);
    syncBuiltinESMExports();
    const { needPackages, needPrograms } = await import(${JSON.stringify(ENVIRONMENT)});
    process.getuid = () => ${isRoot ? 0 : 1000};
    needPrograms({ chromium: 'chromium', pulseaudio: 'pulseaudio' });
    needPackages();
    console.log('all there');`;
  const given = ['--input-type=module', '-e', code];
  // Replaces the whole environment, so that neither this computer's programs nor its own sudo
  // variables change the result.
  const env = { PATH: folder, ...(sudoInCloneOf !== undefined && { SUDO_UID: '1000', SUDO_USER: 'ines' }) };
  const { stdout, stderr } = spawnSync(process.execPath, given, { env, encoding: 'utf8' });
  // Everything from stdout comes before everything from stderr, whatever was printed first. The
  // patterns below rely on this order.
  return stdout + stderr;
};

/**
 * Echoes its arguments and succeeds, so an installation counts as done although no program was
 * added.
 */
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

// The programs are installed in all three cases, because that check runs first. Only owner 1000
// equals SUDO_UID and stops at the packages; 0 and 1001 go on.
test.each([
  { owner: 1000, says: /apt-get -q -y install .*as ines, without sudo\.\n$/s },
  { owner: 0, says: /apt-get -q -y install .*all there\n$/s },
  // Without sudo, they could not start it there at all.
  { owner: 1001, says: /apt-get -q -y install .*all there\n$/s },
])('with sudo it installs, and goes on if the clone belongs to somebody else: $owner', ({ owner, says }) => {
  expect(ask({ programs: apt, isRoot: true, sudoInCloneOf: owner })).toMatch(says);
});

// The negative lookaheads prove what is not said: after the complaint about a snap, `chromium`
// must not appear among the packages to install. With the `s` flag they look across lines.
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

// An empty stderr means that the version is accepted. On darwin the first complaint ends the
// process, so the old version is not mentioned.
test.each([
  { platform: 'linux', version: '12.22.9', says: /needs Node.js 20.19.* This is 12.22.9.*nodejs.org/ },
  { platform: 'linux', version: '20.18.3', says: /needs Node.js/ },
  { platform: 'linux', version: '20.19.0', says: /^$/ },
  { platform: 'linux', version: '22.11.0', says: /needs Node.js/ },
  { platform: 'linux', version: '24.0.0', says: /^$/ },
  { platform: 'darwin', version: '12.22.9', says: /^Studio runs on Linux only\.\n$/ },
])('npm start on $platform with Node.js $version', ({ platform, version, says }) => {
  // The relative path is resolved from the working directory, so this test must run in the app's
  // folder.
  const code = `
    Object.defineProperty(process, 'platform', { value: '${platform}' });
    Object.defineProperty(process, 'versions', { value: { node: '${version}' } });
    require('./scripts/checkSystem.cjs');`;
  expect(spawnSync(process.execPath, ['-e', code], { encoding: 'utf8' }).stderr).toMatch(says);
});
