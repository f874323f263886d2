import { type ChildProcess, spawn } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { watchSoundDevices } from './soundDevices';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sound-devices-'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** `answers` are the cases of a shell script, by what is asked. */
const watchServer = (answers: string) => {
  writeFileSync(join(folder, 'pactl'), `#!/bin/sh\ncd ${folder}\ncase $1 in\n${answers}\nesac`);
  chmodSync(join(folder, 'pactl'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const changed = vi.fn();
  return { changed, ...watchSoundDevices({ browserProcessId: () => undefined, pulled: () => {}, changed }) };
};

test('headphones in a socket are noticed, and a volume key that is held keeps no processor busy', async () => {
  const startedAt = performance.now();
  const { changed, headphones } = watchServer(`
    subscribe)
      for step in $(seq 30); do echo "Event 'change' on sink #1"; sleep 0.025; done
      touch headphones
      echo "Event 'change' on sink #1"
      exec sleep infinity ;;
    list)
      echo >> lists
      printf 'Sink #1\\n\\tName: card\\n\\tDescription: Sound card\\n\\tMonitor of Sink: n/a\\n'
      [ -e headphones ] && printf '\\tActive Port: analog-output-headphones\\n' ;;`);
  await vi.waitFor(() => expect(changed).toHaveBeenCalled(), 8000);
  expect(await headphones()).toEqual([{ kind: 'audiooutput', label: 'Sound card', place: 0 }]);
  const looks = readFileSync(join(folder, 'lists'), 'utf8').length;
  expect(looks).toBeLessThan(3 + (performance.now() - startedAt) / 500);
});

test.each([
  ['ends when the sound server has restarted', 'exit 1', true],
  ['goes on when only the subscriber was killed, and the server is busy', 'kill -KILL $$', false],
])("the browser's audio service %s", async (_what, end, isEnded) => {
  const given = ['-c', 'sleep 20; exit', '--utility-sub-type=audio.mojom.AudioService'];
  const service: ChildProcess = spawn('sh', given, { stdio: 'ignore' });
  onTestFinished(() => void service.kill());
  const { changed } = watchServer(`
    subscribe) mkdir subscribed 2>/dev/null && ${end}; exec sleep infinity ;;
    list) exit 1 ;;`);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2), 8000);
  expect(service.signalCode !== null).toBe(isEnded);
});
