import { randomUUID } from 'node:crypto';
import { closeSync, existsSync, openSync, unlinkSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { OutputAddress } from './outputAddress';

/** Files here stay in memory. */
const IN_MEMORY = '/dev/shm';

/**
 * Opens a file without a name. Only the process that inherits it can read the stream key, and the file ends with that
 * process.
 */
export const openKeyFile = ({ app, streamKey }: OutputAddress) => {
  const path = join(existsSync(IN_MEMORY) ? IN_MEMORY : tmpdir(), `varnelo-${randomUUID()}`);
  const descriptor = openSync(path, 'wx+', 0o600);
  unlinkSync(path);
  const options = { rtmp_app: app, rtmp_playpath: streamKey };
  const lines = Object.entries(options).flatMap(([name, value]) => (value ? [`${name}=${value}\n`] : []));
  writeSync(descriptor, lines.join(''), 0);
  return { descriptor, close: () => closeSync(descriptor) };
};
