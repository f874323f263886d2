import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { watchSoundDevices } from './soundDevices';

const folder = mkdtempSync(join(tmpdir(), 'sound-devices-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('headphones in a socket are noticed, and a volume key that is held keeps no processor busy', async () => {
  writeFileSync(
    join(folder, 'pactl'),
    `#!/bin/sh
    cd ${folder}
    case $1 in
      subscribe)
        for step in $(seq 30); do echo "Event 'change' on sink #1"; sleep 0.025; done
        touch headphones
        echo "Event 'change' on sink #1"
        exec sleep infinity ;;
      list)
        echo >> lists
        printf 'Sink #1\\n\\tName: card\\n\\tDescription: Sound card\\n\\tMonitor of Sink: n/a\\n'
        [ -e headphones ] && printf '\\tActive Port: analog-output-headphones\\n' ;;
    esac`,
  );
  chmodSync(join(folder, 'pactl'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const changed = vi.fn();
  const startedAt = performance.now();
  const { headphones } = watchSoundDevices({ browserProcessId: () => undefined, pulled: () => {}, changed });
  await vi.waitFor(() => expect(changed).toHaveBeenCalled(), 8000);
  expect(await headphones()).toEqual([{ kind: 'audiooutput', label: 'Sound card', place: 0 }]);
  const looks = readFileSync(join(folder, 'lists'), 'utf8').length;
  expect(looks).toBeLessThan(3 + (performance.now() - startedAt) / 500);
});
