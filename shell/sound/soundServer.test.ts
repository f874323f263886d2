import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { followSoundServer } from './soundServer';

const folder = mkdtempSync(join(tmpdir(), 'sound-server-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('a restarted server is reported, even if its first answer comes too late', async () => {
  // The first subscription ends with the old server. The new one accepts another, but does not answer at once.
  writeFileSync(
    join(folder, 'pactl'),
    `#!/bin/sh
    cd ${folder}
    case $1 in
      subscribe) mkdir subscribed 2>/dev/null || exec sleep infinity ;;
      info) ! mkdir asked 2>/dev/null ;;
    esac`,
  );
  chmodSync(join(folder, 'pactl'), 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const heard = vi.fn();
  followSoundServer({ news: /never/, heard });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledExactlyOnceWith(''), 4000);
});
