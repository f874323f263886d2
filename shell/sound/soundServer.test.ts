import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { followSoundServer } from './soundServer';

afterEach(() => void vi.unstubAllEnvs());

test.each([
  ['a restarted server is reported, even if its first answer comes too late', 'exit 1', true],
  ['a server is still the same after its subscriber was killed', 'kill -KILL $$', false],
])('%s', async (_what, end, isNewServer) => {
  const folder = mkdtempSync(join(tmpdir(), 'sound-server-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The first subscription ends. The server accepts another one, but does not answer at once.
  writeFileSync(
    join(folder, 'pactl'),
    `#!/bin/sh
    cd ${folder}
    case $1 in
      subscribe) mkdir subscribed 2>/dev/null && ${end}; exec sleep infinity ;;
      info) ! mkdir asked 2>/dev/null ;;
    esac`,
  );
  chmodSync(join(folder, 'pactl'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const heard = vi.fn();
  followSoundServer({ news: /never/, heard });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledExactlyOnceWith('', isNewServer), 4000);
});
